#pragma once

#include "base/ref_counted.h"
#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/selection/selection_set.h"
#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/token/name_filter.h"

#include <deque>

class TokenStorage;

// Where the word lies in the text that a misspelled token at that position shows as such.
SelectionRegion misspelledRegion(zevur::usubstring token, int64_t position);

// A list of the misspelled words of a storage, for a holder who tells it of every edit. The storage needs a checker as
// well: it is the one that judges the tokens.
class SpellingData
{
public:
    SpellingData();

    // Null turns the list off.
    void spellChecker(const TokenStorage* storage, SP<SpellChecker> checker);
    void updateWordSpelling(const TokenStorage* storage);
    // Called after the edit.
    void charactersInserted(const TokenStorage* storage, int64_t position, int64_t count);
    void charactersErased(const TokenStorage* storage, SelectionRegion erased);
    void resetNameCache() { filter.resetNameCache(); }
    void clear();

    // Readers get a snapshot, in ascending order, which is renewed when they ask after a change.
    const std::vector<SelectionRegion>& findMisspelledWords(const TokenStorage* storage);
    void findMisspelledWords(const TokenStorage* storage, SelectionSet& out);
    uint32_t countMisspelledWords(const TokenStorage* storage);
    // Suggests for the misspelled word that holds or touches the position; false when there is none.
    bool suggestSpelling(const TokenStorage* storage, int64_t position, std::vector<std::wstring>& suggestions,
                         SelectionRegion& region);
    void invalidateReportedRegions() { ++version; }
    void updateReportedRegions(const TokenStorage* storage);

private:
    void recalculate(const TokenStorage& storage, SelectionRegion changed);
    void addRegion(zevur::usubstring token, int64_t position);

    std::deque<SelectionRegion> misspelled;
    std::vector<SelectionRegion> reported;
    uint32_t version = 0;
    uint32_t reportedVersion = 0;
    SP<SpellChecker> spellChecker_;
    NameFilter filter;
};
