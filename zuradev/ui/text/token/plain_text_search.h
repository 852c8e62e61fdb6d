#pragma once

#include "zuradev/ui/text/token/token_sequence.h"

#include <locale>

// Looks for a plain text in a document that does not change meanwhile.
//
// A document repeats its tokens. So a long search finds out once what part each can have in an occurrence, and then
// reads only ids. If no tokens can make one, it ends at once.
class PlainTextSearch
{
public:
    // What is wanted is not empty.
    PlainTextSearch(const TokenSequence& text, const std::wstring& wanted, bool ignoreCase);

    int64_t length() const { return std::ssize(wanted); }

    // The first and the last place from starts.a up to, but not including, starts.b where an occurrence begins.
    std::optional<int64_t> first(SelectionRegion starts);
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

    Place nodeAt(int64_t position) const;
    void goToCandidate(Place& place) const;
    void pass(const TokenBuffer& node);
    void learnRoles();
    uint8_t startIn(zevur::usubstring token) const;
    bool canGoOnWith(zevur::usubstring token) const;
    std::optional<int64_t> findInToken(const Place& place, SelectionRegion starts) const;
    bool occursAt(TokenSequence::TokenIterator token, size_t offset) const;
    bool continues(size_t matched, zevur::usubstring text) const;
    wchar_t folded(wchar_t c) const;

    const TokenSequence& text;
    const std::locale locale;
    const bool ignoreCase;
    std::wstring wanted; // folded

    std::optional<Place> lastFound;
    size_t tokensPassed = 0;
    HugeVector<uint8_t> roles; // by id, in a long search
    bool isPossible = true;
};
