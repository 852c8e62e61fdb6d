// Finds brackets that belong together. A mask is made of the bits of BracketKind.
#pragma once

#include "zuradev/ui/text/buffer/growing_stretch.h"
#include "zuradev/ui/text/token/name_filter.h"

#include <array>
#include <vector>

class TokenStorage;

// Passes the scopes outside comments and strings.
NameFilter codeFilter();

// The pairs of brackets in a text that does not change meanwhile. It remembers what it has read, so asking for each of
// many carets costs one walk through the text.
class BracketPairs
{
public:
    // Brackets in comments and strings don't count.
    BracketPairs(TokenStorage& text, unsigned mask);

    // From the opening bracket of the innermost pair around or at the position to behind the closing one, or (0, 0).
    // Only characters within that distance count.
    SelectionRegion around(int64_t position, int distance);

private:
    // The brackets of one kind. The links lead outwards from every place between two of them.
    struct Nesting
    {
        void link();

        std::vector<int64_t> positions;
        std::vector<bool> opens;
        std::vector<int> closingFrom;   // the first bracket from there on that closes what was opened before
        std::vector<int> openingBefore; // the last one before it that is still open there
    };
    struct Found
    {
        const Nesting* kind = nullptr; // none
        int64_t position = 0;
    };

    void read(SelectionRegion region);
    int opensAt(int64_t position) const;
    Found closingFrom(int64_t position, int64_t limit) const;
    Found openingBefore(int64_t position, int64_t limit) const;

    TokenStorage& text;
    NameFilter code = codeFilter();
    const unsigned mask;
    GrowingStretch known;
    std::array<Nesting, 4> kinds;
};

// The number of opening less that of closing brackets, in any scope or in those that pass the filter. Unless it is 0,
// *where receives the position of the bracket that accounts for it.
int countBrackets(TokenStorage& text, SelectionRegion region, unsigned mask, int64_t* where,
                  NameFilter* filter = nullptr);
