#include "zuradev/ui/text/lexer/multi_matcher.h"

#include "base/log.h"
#include "zuradev/core/wide_string.h"

using zevur::usubstring;

namespace
{
// Several times what a sound pattern list needs for a subject. Past it the library takes over, which knows short cuts
// for some slow patterns and reports the others.
constexpr int64_t effortPerSubject = 2048;
constexpr int64_t effortPerCharacter = 128;
} // namespace

size_t RegexDefHash::operator()(const RegexDefinition& definition) const
{
    return MurmurHash2(definition.first.data(), int(definition.first.size() * sizeof(wchar_t)), definition.second);
}

GrammarRegex::GrammarRegex(const RegexDefinition& definition)
    : text(definition.first.str()), regex(text, definition.second),
      direct(DirectPattern::compile(text, definition.second, regex))
{}

MultiMatcher::MultiMatcher(const std::vector<RegexDefinition>& definitions)
{
    RegexCache cache;
    addRegexes(definitions, cache);
}

MultiMatcher::MultiMatcher(const std::vector<RegexDefinition>& definitions, RegexCache& cache)
{
    addRegexes(definitions, cache);
}

void MultiMatcher::addRegexes(const std::vector<RegexDefinition>& definitions, RegexCache& cache)
{
    entries.reserve(entries.size() + definitions.size());
    for (const RegexDefinition& definition : definitions)
    {
        auto known = cache.find(definition);
        if (known == cache.end())
        {
            auto compiled = make_sp<GrammarRegex>(definition);
            known = cache.emplace(RegexDefinition(compiled->text, definition.second), compiled).first;
        }
        const SP<GrammarRegex>& pattern = known->second;
        entries.push_back({ pattern });
        positional = positional && pattern->direct && !pattern->direct->seesSearchStart;
    }
}

int MultiMatcher::search(oniguruma::wcmatch& match, int generation, usubstring range, usubstring subject,
                         usubstring& found, std::vector<usubstring>& captures) const
{
    if (entries.empty())
        return -1;
    if (generation == 0 || generation != effortGeneration)
        effort = effortPerSubject + effortPerCharacter * int64_t(range.size());
    effortGeneration = generation;
    if (range.end() != subject.end())
        effort = -1;

    DirectSearch direct(range, subject, effort);
    if (searchesBeforeTable > 0)
        --searchesBeforeTable;
    else if (positional && !direct.gaveUp())
    {
        int winner = searchByPosition(direct, found, captures);
        if (!direct.gaveUp())
            return winner;
    }
    return searchByPattern(direct, match, generation, found, captures);
}

int MultiMatcher::search(usubstring range, usubstring subject, usubstring& found,
                         std::vector<usubstring>& captures) const
{
    oniguruma::wcmatch match;
    return search(match, 0, range, subject, found, captures);
}

int MultiMatcher::search(usubstring text, usubstring& found, std::vector<usubstring>& captures) const
{
    return search(text, text, found, captures);
}

// Walks the text once, and at each position tries only the patterns that can begin with what stands there.
int MultiMatcher::searchByPosition(DirectSearch& direct, usubstring& found, std::vector<usubstring>& captures) const
{
    while (candidates.size() < entries.size())
        candidates.add(entries[candidates.size()].pattern->direct->start->outlook);

    int winner = -1;
    direct.anyPosition([&](const wchar_t* position, Surroundings at) {
        auto attempt = [&](size_t index) {
            if (direct.matchAt(*entries[index].pattern->direct, position, found, captures))
                winner = int(index);
            return winner >= 0 || direct.gaveUp();
        };
        return candidates.anyOf(at, attempt);
    });
    return winner;
}

// Searches for each pattern on its own, and again only once the range has moved past what it found.
int MultiMatcher::searchByPattern(DirectSearch& direct, oniguruma::wcmatch& match, int generation, usubstring& found,
                                  std::vector<usubstring>& captures) const
{
    const wchar_t* start = direct.range.begin();
    const Entry* best = nullptr;
    for (Entry& entry : entries)
    {
        bool stale =
            generation == 0 || entry.generation != generation || (entry.matched && entry.found.begin() < start);
        if (stale)
        {
            if (!refresh(entry, direct, match))
                return -1;
            entry.generation = generation;
        }
        if (!entry.matched || (best && best->found.begin() <= entry.found.begin()))
            continue;
        best = &entry;
        if (stale && entry.found.begin() == start)
            break;
    }
    if (!best)
        return -1;
    found = best->found;
    captures = best->captures;
    return int(best - entries.data());
}

// False after an error.
bool MultiMatcher::refresh(Entry& entry, DirectSearch& direct, oniguruma::wcmatch& match) const
{
    const GrammarRegex& pattern = *entry.pattern;
    if (pattern.direct && !direct.gaveUp())
    {
        entry.matched = direct.find(*pattern.direct, entry.found, entry.captures);
        if (!direct.gaveUp())
            return true;
        entry.generation = -1;
    }

    bool reported = pattern.regex.get()->ran_away;
    try
    {
        entry.matched = regex_search(direct.range.begin(), direct.range.end(), direct.subject.begin(),
                                     direct.subject.end(), match, pattern.regex);
    }
    catch (const oniguruma::regex_error& error)
    {
        if (!reported)
            log_helper() << "error in regex: " << error.what() << " in regex " << usubstring(pattern.text)
                         << (source.empty() ? "" : " of ") << usubstring(source);
        return false;
    }
    entry.found = match.str(0);
    entry.captures.resize(pattern.regex.mark_count() - 1);
    for (size_t group = 0; group < entry.captures.size(); ++group)
        entry.captures[group] = match.str(int(group) + 1);
    return true;
}
