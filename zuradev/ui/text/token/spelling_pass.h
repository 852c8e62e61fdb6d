#pragma once

#include "zuradev/ui/text/token/token_table.h"
#include "zuradev/ui/text/util/coalesced_trigger.h"

// Judges all tokens of a table by another dictionary, a slice with each turn of the main loop: a large document has
// seconds' worth of words. The tokens change only at the end, all at once, since the nodes count the misspelled ones.
// The table must free no token while this lives.
class SpellingPass
{
public:
    // Has the first slice done. If there are more, the function is called after the last, and may destroy the pass.
    SpellingPass(TokenTable& table, const SpellChecker& checker, NameFilter& filter, std::function<void()> whenDone);

    bool isDone() const { return due.empty(); }
    // Writes the verdicts into the tokens.
    void apply();

private:
    void judgeSlice();
    void resume();

    const SpellChecker& checker;
    NameFilter& filter;
    std::function<void()> whenDone;
    std::vector<Token*> due;
    std::vector<Token*> misspelled;
    std::vector<Token*> noLongerMisspelled;
    coalesced_trigger nextSlice{ [this] { resume(); } };
};
