#include "zuradev/ui/text/scope/auto_indent.h"

#include "base/log.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/scope/meta_info.h"

namespace
{

constexpr wchar_t decreaseKey[] = L"decreaseIndentPattern";

template <class Slot>
Slot& slotFor(NameStack scope, std::vector<Slot>& cache)
{
    const size_t index = scope ? size_t(scope->id) + 1 : 0;
    if (index >= cache.size())
        cache.resize(index + 1);
    return cache[index];
}

// Past so much work for a line, the library judges whether the pattern is to blame.
constexpr int64_t effortPerLine = 16'384;

// Asked for the lines around every caret, and several times for each.
bool matchesAtStart(zevur::usubstring line, const GrammarRegex& pattern)
{
    int64_t effort = effortPerLine;
    DirectSearch search(line, line, effort);
    zevur::usubstring found;
    std::vector<zevur::usubstring> captures;
    const bool matches = pattern.direct && search.matchAt(*pattern.direct, line.begin(), found, captures);
    return pattern.direct && !search.gaveUp() ? matches : oniguruma::matches_at_start(line, pattern.regex);
}

// A setting that is missing or of another type is empty, or false.
template <class T>
T setting(const wchar_t* key, NameStack scope)
{
    const boost::any* found = MetaInfoManager::alive() ? MetaInfoManager::instance()->metaInfo(key, scope) : nullptr;
    const T* typed = boost::any_cast<T>(found);
    return typed ? *typed : T();
}

} // namespace

bool AutoIndent::increaseIndent(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, L"increaseIndentPattern", increase);
}

bool AutoIndent::decreaseIndent(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, decreaseKey, decrease);
}

bool AutoIndent::increaseNextLineIndent(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, L"bracketIndentNextLinePattern", increaseNext);
}

bool AutoIndent::disableIncreaseNextLineIndent(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, L"disableIndentNextLinePattern", disableIncreaseNext);
}

bool AutoIndent::ignoredLine(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, L"unIndentedLinePattern", ignored);
}

bool AutoIndent::cancelCompletion(zevur::usubstring line, NameStack scope)
{
    return matchRegex(line, scope, L"cancelCompletion", cancel);
}

bool AutoIndent::endsBlocks(NameStack scope)
{
    return rule(scope, decreaseKey, decrease) && !lookUpFlag(scope, L"indentationEndsBlocks", indentationEnds);
}

bool AutoIndent::preserveIndent(NameStack scope)
{
    return lookUpFlag(scope, L"preserveIndent", preserve);
}

bool AutoIndent::indentBracketsParen(NameStack scope)
{
    return lookUpFlag(scope, L"indentParens", parens);
}

bool AutoIndent::indentBracketsSquare(NameStack scope)
{
    return lookUpFlag(scope, L"indentSquareBrackets", squareBrackets);
}

const AutoIndent::Pattern& AutoIndent::rule(NameStack scope, const wchar_t* key, Cache<Pattern>& cache)
{
    std::optional<Pattern>& known = slotFor(scope, cache);
    if (!known)
        known = compiled(setting<const_substring>(key, scope));
    return *known;
}

bool AutoIndent::matchRegex(zevur::usubstring line, NameStack scope, const wchar_t* key, Cache<Pattern>& cache)
{
    const Pattern& pattern = rule(scope, key, cache);
    try
    {
        return pattern && matchesAtStart(line, *pattern);
    }
    catch (const oniguruma::regex_error& failure)
    {
        log_helper() << "regex error: " << failure.what() << " in " << toUtf8(key);
        return false;
    }
}

// A faulty pattern is remembered as none, so that it is reported once.
AutoIndent::Pattern AutoIndent::compiled(const_substring pattern)
{
    const auto [entry, isNew] = patterns.try_emplace(pattern.str());
    try
    {
        if (isNew && !pattern.empty())
            entry->second = make_sp<GrammarRegex>(RegexDefinition(fromUtf8(pattern), 0));
    }
    catch (const oniguruma::regex_error& failure)
    {
        log_helper() << "regex error: " << failure.what();
    }
    return entry->second;
}

bool AutoIndent::lookUpFlag(NameStack scope, const wchar_t* key, Cache<bool>& cache)
{
    std::optional<bool>& flag = slotFor(scope, cache);
    if (!flag)
        flag = setting<bool>(key, scope);
    return *flag;
}
