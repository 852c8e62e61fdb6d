#pragma once

#include "zuradev/ui/text/lexer/direct/direct_search.h"
#include "zuradev/ui/text/lexer/wregex.h"

#include <boost/unordered_map.hpp>

#include <optional>
#include <vector>

// A pattern and its flags.
using RegexDefinition = std::pair<zevur::usubstring, unsigned int>;

struct RegexDefHash
{
    size_t operator()(const RegexDefinition& definition) const;
};

// A definition, compiled.
struct GrammarRegex : non_virtual_ref_counted<GrammarRegex>
{
    explicit GrammarRegex(const RegexDefinition& definition);

    std::wstring text;
    oniguruma::wregex regex;
    std::unique_ptr<DirectPattern> direct; // null when only the library can run it
};

// Lets matchers share their patterns. The keys view the texts of the values.
using RegexCache = boost::unordered_map<RegexDefinition, SP<GrammarRegex>, RegexDefHash>;

// Searches for a list of patterns at once. It remembers results, so only one thread at a time may search with it.
class MultiMatcher
{
public:
    MultiMatcher() = default;
    // These and addRegexes throw oniguruma::regex_error.
    explicit MultiMatcher(const std::vector<RegexDefinition>& definitions);
    MultiMatcher(const std::vector<RegexDefinition>& definitions, RegexCache& cache);
    void addRegexes(const std::vector<RegexDefinition>& definitions, RegexCache& cache);

    // Names the file that the patterns come from, for the log.
    void setSource(const std::wstring& path) { source = path; }
    // For a matcher that may be one of thousands: it spends the kilobytes that make it fast only after many searches.
    void expectFewSearches() { searchesBeforeTable = 64; }

    // The index of the pattern whose match begins first in the range, the earliest in the list among equals, with its
    // match and its groups from 1 on. -1 when none matches, and after a logged error of the library.
    // Calls with the same generation, unless it is 0, promise the same subject and a range that only moves forward.
    int search(oniguruma::wcmatch& match, int generation, zevur::usubstring range, zevur::usubstring subject,
               zevur::usubstring& found, std::vector<zevur::usubstring>& captures) const;
    int search(zevur::usubstring range, zevur::usubstring subject, zevur::usubstring& found,
               std::vector<zevur::usubstring>& captures) const;
    int search(zevur::usubstring text, zevur::usubstring& found, std::vector<zevur::usubstring>& captures) const;

private:
    // A pattern with the result of its last search.
    struct Entry
    {
        SP<GrammarRegex> pattern;
        int generation = -1;
        bool matched = false;
        zevur::usubstring found;
        std::vector<zevur::usubstring> captures;
    };

    int searchByPosition(DirectSearch& direct, zevur::usubstring& found,
                         std::vector<zevur::usubstring>& captures) const;
    int searchByPattern(DirectSearch& direct, oniguruma::wcmatch& match, int generation, zevur::usubstring& found,
                        std::vector<zevur::usubstring>& captures) const;
    bool refresh(Entry& entry, DirectSearch& direct, oniguruma::wcmatch& match) const;

    mutable std::vector<Entry> entries;
    std::wstring source;

    // Every pattern is direct, and matches at a position or not wherever the search began.
    bool positional = true;
    mutable CandidateTable candidates; // filled by the first search: a text enters few of a grammar's contexts
    mutable int searchesBeforeTable = 0;

    // What is left of the direct searches' effort for the subject of this generation.
    mutable int64_t effort = 0;
    mutable int effortGeneration = 0;
};
