#include "zuradev/ui/text/lexer/lexer_context.h"

#include "base/log.h"

#include <deque>

namespace
{
// Includes that lead back to themselves with no begin/end rule between reach the first limit. Those that multiply
// from level to level reach the second.
constexpr int maxDepth = 1024;
constexpr size_t maxRulesAdded = 1'000'000;

template <class T>
struct smart_pointer_hash
{
    size_t operator()(const SP<T>& pointer) const { return std::hash<T*>()(pointer.get()); }
};

std::vector<const char*> allocateCaptureNames(StringAllocator& strings, const CaptureNames& names)
{
    std::vector<const char*> copies;
    copies.reserve(names.size());
    for (const_substring name : names)
        copies.push_back(name.empty() ? nullptr : strings.allocate(name));
    return copies;
}

// The work of one loadLexerContexts.
class ParseData
{
public:
    ParseData(const GrammarFilesByScope& files, memory_arena& arena, GrammarCache& cache,
              std::vector<LexerContext*>& contexts, std::vector<GrammarDependency>& dependencies)
        : strings(arena), arena(arena), cache(cache), files(files), contexts(contexts), dependencies(dependencies)
    {}

    void load(const TextMateGrammar& grammar)
    {
        baseScope = grammar.scopeName;
        baseRule = addGrammar(grammar, baseScope);
        contextOf(baseRule, baseScope);
        for (; !unfilled.empty(); unfilled.pop_front())
            fill(unfilled.front().first, unfilled.front().second);
    }

private:
    // Answers a rule that holds the grammar's top-level rules.
    SP<Rule> addGrammar(const TextMateGrammar& grammar, const std::wstring& scope)
    {
        addToRepository(grammar.repository, scope);
        auto top = make_sp<Rule>();
        top->beginEnd = make_sp<BeginEndRule>();
        top->beginEnd->patterns = grammar.patterns;
        return repository[scope] = top;
    }

    void addToRepository(const RuleRepository& entries, const std::wstring& scope)
    {
        for (const auto& [name, rule] : entries)
            repository[scope + L"#" + name] = rule;
    }

    // A new context is filled later: contexts reach each other in chains too long for the stack.
    LexerContext* contextOf(const SP<Rule>& rule, const std::wstring& scope)
    {
        LexerContext*& context = contextsByRule[rule];
        if (!context)
        {
            context = contexts.emplace_back(arena.make<LexerContext>(strings, rule->beginEnd, scope));
            unfilled.emplace_back(rule, scope);
        }
        return context;
    }

    void fill(const SP<Rule>& rule, const std::wstring& scope)
    {
        LexerContext& context = *contextsByRule[rule];
        const BeginEndRule& range = *rule->beginEnd;
        addRules(context, range.patterns, scope);
        if (rule != baseRule)
            context.patterns.insert(range.applyEndPatternLast ? context.patterns.end() : context.patterns.begin(),
                                    makeMatch(MatchKind::end, range.end, range.endCaptures));
    }

    LexerContext::Match makeMatch(MatchKind kind, zevur::usubstring pattern, const CaptureNames& captures)
    {
        return { kind, strings.allocate(pattern), allocateCaptureNames(strings, captures) };
    }

    void addRules(LexerContext& context, const RuleList& rules, const std::wstring& scope)
    {
        for (const SP<Rule>& rule : rules)
            addRule(context, rule, scope);
    }

    void addRule(LexerContext& context, const SP<Rule>& rule, const std::wstring& scope)
    {
        if (++rulesAdded > maxRulesAdded)
            throw ParseException("Includes expand to too many rules");

        ++depth;
        if (const SP<MatchRule>& match = rule->match)
        {
            context.patterns.push_back(makeMatch(MatchKind::match, match->pattern, match->captures));
            context.patterns.back().name = strings.allocate(match->name);
        }
        else if (const SP<BeginEndRule>& range = rule->beginEnd)
        {
            context.patterns.push_back(makeMatch(MatchKind::begin, range->begin, range->beginCaptures));
            context.patterns.back().target = contextOf(rule, scope);
        }
        else if (rule->patterns)
            addRules(context, rule->patterns->patterns, scope);
        else
            addInclude(context, rule->include->target, scope);
        --depth;
    }

    void addInclude(LexerContext& context, const std::wstring& target, const std::wstring& scope)
    {
        if (target.empty())
            throw ParseException("invalid include");
        if (depth > maxDepth)
            throw ParseException("Includes go round in a circle at " + toUtf8(target));

        if (target[0] == '#')
        {
            if (SP<Rule> rule = find(scope + target))
                addRule(context, rule, scope);
            else
                log_helper() << "Unknown include " << toUtf8(target);
        }
        else if (target == L"$self")
            addRules(context, find(scope)->beginEnd->patterns, scope);
        else if (target == L"$base")
            addRules(context, baseRule->beginEnd->patterns, baseScope);
        else if (target[0] == '$')
            throw ParseException("Unknown include");
        else if (size_t hash = target.find('#'); hash != target.npos)
        {
            // One entry of another grammar; the C++ grammar takes its comments and strings from C this way.
            const std::wstring owner = target.substr(0, hash);
            if (SP<Rule> rule = findGrammar(owner) ? find(target) : nullptr)
                addRule(context, rule, owner);
        }
        else if (SP<Rule> top = findGrammar(target))
            addRules(context, top->beginEnd->patterns, target);
    }

    SP<Rule> find(const std::wstring& key) const
    {
        auto entry = repository.find(key);
        return entry != repository.end() ? entry->second : nullptr;
    }

    SP<Rule> findGrammar(const std::wstring& scope)
    {
        if (SP<Rule> top = find(scope))
            return top;
        const std::wstring file = grammarFile(files, scope);
        dependencies.emplace_back(scope, file);
        return file.empty() ? nullptr : addGrammar(includedGrammar(file), scope);
    }

    const TextMateGrammar& includedGrammar(const std::wstring& path)
    {
        try
        {
            auto cached = cache.find(path);
            return *(cached != cache.end() ? cached : cache.emplace(path, readGrammarFile(path)).first)->second;
        }
        catch (const ParseException& error)
        {
            throw ParseException(toUtf8(path) + ": " + error.what());
        }
    }

    StringAllocator strings;
    memory_arena& arena;
    GrammarCache& cache;
    const GrammarFilesByScope& files;
    std::vector<LexerContext*>& contexts;
    std::vector<GrammarDependency>& dependencies;

    SP<Rule> baseRule;
    std::wstring baseScope;
    RuleRepository repository; // "scope" for the top level of a grammar, "scope#name" for its entries
    boost::unordered_map<SP<Rule>, LexerContext*, smart_pointer_hash<Rule>> contextsByRule;
    std::deque<std::pair<SP<Rule>, std::wstring>> unfilled; // with the scope of their grammar
    int depth = 0; // of includes and of lists inside lists, which both take stack
    size_t rulesAdded = 0;
};
} // namespace

LexerContext::LexerContext(StringAllocator& strings, const SP<BeginEndRule>& rule, const std::wstring& scope)
    : name(strings.allocate(rule->name)), contentName(strings.allocate(rule->contentName)),
      scopeName(strings.allocate(scope))
{}

std::wstring grammarFile(const GrammarFilesByScope& files, const std::wstring& scope)
{
    const auto file = files.find(scope);
    return file != files.end() ? file->second : L"";
}

void loadLexerContexts(const TextMateGrammar& grammar, const GrammarFilesByScope& files, memory_arena& arena,
                       GrammarCache& cache, std::vector<LexerContext*>& contexts,
                       std::vector<GrammarDependency>& dependencies)
{
    if (grammar.scopeName.find('#') != std::wstring::npos)
        throw ParseException("Invalid language name");
    if (grammar.scopeName.empty())
        throw ParseException("Empty language names are not allowed");

    ParseData(files, arena, cache, contexts, dependencies).load(grammar);
}

void freeLexerContexts(memory_arena& arena, const std::vector<LexerContext*>& contexts)
{
    for (LexerContext* context : contexts)
        std::destroy_at(context);
    arena.clear();
}
