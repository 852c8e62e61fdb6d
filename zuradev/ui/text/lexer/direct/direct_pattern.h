// Runs everyday patterns without calling the library, which allocates and copies kilobytes for every attempt.
// The library still compiles every pattern and sets the rules: whatever is in doubt, in a pattern or in a text, is
// left to it.
#pragma once

#include "zuradev/ui/text/lexer/direct/pattern_tree.h"

#include <deque>
#include <memory>

// A pattern as a graph of steps, each of which knows what follows it.
class DirectPattern
{
public:
    struct Step
    {
        enum class Op
        {
            text,
            character,
            span,   // from min to max members of the set
            choice, // the first of the branches that leads to a match
            anchor,
            mark,     // a group begins or ends here
            stepBack, // min characters, to look behind
            look,     // the body matches here, or if negated does not
            atomic,   // the body matches, and is never entered again
            leave,    // the end of a body
            accept,   // a match of at least min characters
        };

        Op op;
        const Step* next = nullptr;
        const CharacterSet* set = nullptr;
        int min = 0, max = 0;
        Greed greed = {};
        Anchor anchor = {};
        int slot = 0; // of a mark: twice the group's index, and one more for its end
        bool negated = false;
        const Step* body = nullptr;
        std::wstring text;
        std::vector<const Step*> branches;
        CandidateTable candidates; // of the branches, when they are many
        Outlook outlook = Outlook::anything();
    };

    // Null for a pattern that only the library can run. The regex is the same pattern as the library compiled it.
    static std::unique_ptr<DirectPattern> compile(zevur::usubstring pattern, unsigned int flags,
                                                  const oniguruma::wregex& regex);

    const Step* start = nullptr;
    int groupCount = 0;
    // Whether it matches at a position can depend on where the search began.
    bool seesSearchStart = false;

private:
    std::deque<Step> steps;
};
