#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/scope/name_stack.h"

#include <cstdint>
#include <optional>

struct LexerState;
class NameFilter;
class SpellChecker;
class UnicodeFont;

// What the lexer says about a token. A document has few different ones, which its tokens share.
struct TokenKind
{
    bool operator==(const TokenKind& other) const
    {
        return scope == other.scope && state == other.state && inTail == other.inTail;
    }

    NameStack scope;
    LexerState* state;   // in which its line begins; in a tail, in which the line ends
    bool inTail = false; // beyond the part of a very long line that the lexer looks at
    mutable std::optional<bool> sourceCodeCache;
};

// A run of characters with one scope. One object stands for every place in a document where an equal run occurs, so
// what is known about it is worked out once. Tokens are made by a TokenTable; their characters follow them in memory.
//
// A token, and a view of its text, lasts until the document is edited or gets another grammar. Lexing on demand frees
// none, so whoever draws may keep them for the frame.
class Token
{
public:
    // A longer run becomes several tokens, so that no edit has to copy more than this to keep its neighbours.
    static constexpr size_t maxLength = 1024;

    Token(const Token&) = delete;

    // Never empty. A line feed is a token of its own.
    zevur::usubstring text() const { return { characters(), characters() + length_ }; }
    uint32_t length() const { return length_; }
    bool isNewline() const { return characters()[0] == '\n'; }

    NameStack scope() const { return kind->scope; }
    LexerState* state() const { return kind->state; }
    bool inTail() const { return kind->inTail; }
    const TokenKind& lexedAs() const { return *kind; }
    // Whether it is code and no comment.
    bool isSourceCode() const;

    // Without a checker, or with a scope that the filter refuses, the spelling is right.
    void checkSpelling(SpellChecker* checker, NameFilter& filter);

    // A run of tabs has no width of its own.
    void calculateWidth(const UnicodeFont* font) const;

    static constexpr float unmeasured = -1;
    mutable float width = unmeasured; // in the storage's width font, once a layout has met the token
    bool spellingOk : 1 = true;
    const bool allBlank : 1; // nothing but spaces and tabs

private:
    friend class TokenTable;

    // A token that has been used this often is no longer counted, and stays.
    static constexpr uint32_t maxUses = (1 << 19) - 1;

    Token(zevur::usubstring text, const TokenKind* kind);

    const wchar_t* characters() const { return reinterpret_cast<const wchar_t*>(this + 1); }

    uint32_t length_ : 11;
    uint32_t uses : 19 = 0;
    [[gnu::packed, gnu::aligned(alignof(wchar_t))]] const TokenKind* kind; // spares the padding between tokens
};

static_assert(sizeof(Token) <= 16, "in source code, distinct tokens take more memory than the sequence of them");
