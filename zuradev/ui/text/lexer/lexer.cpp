#include "zuradev/ui/text/lexer/lexer.h"

#include "base/log.h"
#include "zuradev/ui/text/util/regex_util.h"

using zevur::usubstring;

namespace
{
template <class T>
std::span<T> makeArray(memory_arena& arena, size_t count)
{
    auto* items = reinterpret_cast<T*>(arena.alloc(alignof(T), count * sizeof(T)));
    std::uninitialized_value_construct_n(items, count);
    return { items, count };
}

size_t indexOfEnd(const CompiledLexerContext& context)
{
    return context.matches.front().kind == MatchKind::end ? 0 : context.matches.size() - 1;
}

// The pattern with each back reference replaced by the text of that group, and by nothing where there is no such group.
std::wstring substituteGroups(usubstring pattern, const std::vector<usubstring>& groups)
{
    std::vector<usubstring> references;
    findBackReferences(pattern, references);

    std::wstring result;
    const wchar_t* copied = pattern.begin();
    for (usubstring reference : references)
    {
        if (reference.size() == 4 && reference[1] == '0') // an octal escape, such as \033
            continue;
        result.append(std::exchange(copied, reference.end()), reference.begin());
        if (int number = atoi(reference.substr(1)); number >= 1 && size_t(number) <= groups.size())
            result += escapeRegex(groups[number - 1]);
    }
    return result.append(copied, pattern.end());
}
} // namespace

std::unique_ptr<Lexer> compileLexerContexts(const std::vector<LexerContext*>& contexts, std::wstring path)
{
    try
    {
        return std::make_unique<Lexer>(contexts, std::move(path));
    }
    catch (const oniguruma::regex_error& error)
    {
        throw ParseException(std::string("Error in regex: ") + error.what());
    }
}

Lexer::Lexer(const std::vector<LexerContext*>& sources, std::wstring path) : path(std::move(path))
{
    arena.set_block_size(4096, 16384);
    pushedElements.set_empty_key(~uint64_t());

    // First the fragments of all contexts, because a begin pattern needs those of its target.
    for (LexerContext* source : sources)
    {
        source->index = int(contexts.size());
        NameStack name = pushElement(nullptr, element(source->name));
        contexts.push_back({ source->index, name, pushElement(name, element(source->contentName)) });
    }
    StringAllocator strings(arena);
    for (LexerContext* source : sources)
        compileMatches(*source, contexts[source->index], strings);

    initial.lexer = this;
    initial.context = &contexts.front();
    initial.base = pushElement(nullptr, element(toUtf8(sources.front()->scopeName).c_str()));
    initial.inner = pushStack(initial.base, initial.context->contentFragment);
}

void Lexer::compileMatches(const LexerContext& source, CompiledLexerContext& context, StringAllocator& strings)
{
    std::span matches = makeArray<CompiledMatch>(arena, source.patterns.size());
    std::vector<RegexDefinition> definitions;
    for (const LexerContext::Match& pattern : source.patterns)
    {
        matches[definitions.size()] = compileMatch(pattern, context);
        definitions.emplace_back(pattern.pattern,
                                 pattern.kind == MatchKind::match ? oniguruma::ignore_empty_matches : 0);
        if (pattern.kind == MatchKind::end)
            context.endHasBackReferences = hasBackReferences(pattern.pattern);
    }
    context.matches = matches;

    if (!context.endHasBackReferences)
        return buildMatcher(context, definitions);
    for (auto [pattern, flags] : definitions)
        context.definitions.emplace_back(strings.allocate(pattern), flags);
}

CompiledMatch Lexer::compileMatch(const LexerContext::Match& source, const CompiledLexerContext& context)
{
    CompiledMatch match{ source.kind, source.kind == MatchKind::end ? context.nameFragment : context.contentFragment };
    if (source.target)
    {
        match.target = &contexts[source.target->index];
        match.scopeFragment = pushStack(match.scopeFragment, match.target->nameFragment);
    }
    match.scopeFragment = pushElement(match.scopeFragment, element(source.name));
    if (!source.captureNames.empty())
    {
        match.scopeFragment = pushElement(match.scopeFragment, element(source.captureNames[0]));
        std::span names = makeArray<NameElement>(arena, source.captureNames.size() - 1);
        for (size_t group = 0; group < names.size(); ++group)
            names[group] = element(source.captureNames[group + 1]);
        match.captureNames = names;
    }
    return match;
}

void Lexer::buildMatcher(CompiledLexerContext& context, const std::vector<RegexDefinition>& definitions)
{
    context.matcher.setSource(path);
    context.matcher.addRegexes(definitions, regexes);
}

// Every named capture of every match comes here, and joining and hashing the texts would be most of its cost.
NameStack Lexer::pushElement(NameStack stack, NameElement element)
{
    if (!element)
        return stack;
    NameStack& pushed = pushedElements[uint64_t(stack ? stack->id + 1 : 0) << 32 | uint32_t(element->id)];
    if (!pushed)
        pushed = pushNameElement(stackTable, stack, element, scratch);
    return pushed;
}

const CompiledLexerContext* Lexer::instanceOf(const CompiledLexerContext& model, const std::vector<usubstring>& groups)
{
    InstanceKey key(&model, substituteGroups(model.definitions[indexOfEnd(model)].first, groups));
    auto known = instances.find(key);
    if (known == instances.end())
        known = instances.emplace(key, makeInstance(model, key.second)).first;
    return known->second;
}

const CompiledLexerContext* Lexer::makeInstance(const CompiledLexerContext& model, const std::wstring& endPattern)
{
    std::vector<RegexDefinition> definitions = model.definitions;
    definitions[indexOfEnd(model)].first = endPattern;

    CompiledLexerContext instance{ int(contexts.size()), model.nameFragment, model.contentFragment, model.matches };
    instance.matcher.expectFewSearches();
    try
    {
        buildMatcher(instance, definitions);
    }
    catch (const oniguruma::regex_error& error)
    {
        log_helper() << "error in regex: " << error.what() << " of " << toUtf8(path);
        return nullptr;
    }
    return &contexts.emplace_back(std::move(instance));
}

void Lexer::warnOnce(const_substring trouble)
{
    if (std::ranges::count(warnings, trouble.view()) != 0)
        return;
    warnings.push_back(trouble.str());
    log_helper() << "Lexing with \"" << toUtf8(path) << "\": " << trouble;
}
