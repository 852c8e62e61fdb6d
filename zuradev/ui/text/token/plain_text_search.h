#pragma once

#include "zuradev/ui/text/token/token_sequence.h"

#include <locale>

// Looks for a plain text in a document that does not change meanwhile, in linear time whatever repeats in either.
//
// A document repeats its tokens. So a long search finds out once what part each can have in an occurrence, and then
// reads only ids. If no tokens can make one, it ends at once.
class PlainTextSearch
{
public:
    // What is wanted is not empty.
    PlainTextSearch(const TokenSequence& text, const std::wstring& wanted, bool ignoreCase);

    int64_t length() const { return std::ssize(wanted); }

    // The first place from starts.a up to, but not including, starts.b where an occurrence begins.
    std::optional<int64_t> first(SelectionRegion starts);
    // The last of those places that a search forwards from starts.a would give. Of the places that overlap, such as
    // those of "aa" in "aaa", that is every other one, from their first on.
    std::optional<int64_t> last(SelectionRegion starts);

private:
    enum Role : uint8_t
    {
        Holds = 1, // a whole occurrence
        Begins = 2,
        GoesOn = 4,
    };

    // A token, and where it begins.
    struct Place
    {
        const Token& token() const { return (*node)[index]; }
        void passToken() { start += (*node)[index++].length(); }

        TokenBuffer* node;
        int64_t nodeStart;
        uint32_t index = 0;
        int64_t start = nodeStart;
    };

    // Calls the visitor for all places in their order, also for those that overlap, until it answers false.
    template <class Visitor>
    void visit(SelectionRegion starts, Visitor visitor);

    Place placeOf(int64_t position) const;
    void goToCandidate(Place& place) const;
    void pass(const TokenBuffer& node);
    void learnRoles();
    uint8_t roleAsFirst(zevur::usubstring token);
    bool canGoOnWith(zevur::usubstring token) const;
    size_t matchedAfter(size_t matched, wchar_t next);
    size_t borderOf(size_t matched);
    wchar_t folded(wchar_t c) const;

    const TokenSequence& text;
    const std::locale locale;
    const bool ignoreCase;
    std::wstring wanted; // folded

    // For each beginning of what is wanted, up to the longest that has been met: the length of its longest end with
    // which, too, it begins.
    std::vector<uint32_t> borders{ 0, 0 };

    std::optional<Place> lastFound; // where the last occurrence ends
    size_t tokensPassed = 0;
    HugeVector<uint8_t> roles; // by id, in a long search
    bool isPossible = true;
};
