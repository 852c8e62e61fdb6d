#pragma once

#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/token/token_sequence.h"

// Whether the text must be lexed to find a place in the layout: scopes only indent rows that wrap. A caret may be
// megabytes behind all that has been lexed.
inline bool dependsOnScopes(const LayoutInfo& info)
{
    return info.wrapWidth != LayoutInfo::noWrapping;
}

// Finds the places of offsets in a layout that is up to date. When they are asked for in the order of the text, each
// line is laid out once, however many of them lie in it.
class PlaceFinder
{
public:
    PlaceFinder(const TokenSequence& text, unsigned layout);

    // As TokenStorage::pointToView.
    point find(int64_t offset, double xpos = SelectionRegion::noXpos);
    // The same without the padding above the text.
    point findRowTop(int64_t offset, double xpos = SelectionRegion::noXpos);

    // TokenSequence::summarise calls these.
    void passSubtree(const TokenBuffer& node);
    void passBuffer(const TokenBuffer& node);
    void foundBuffer(const TokenBuffer& node);
    void passToken(const Token& token);

private:
    // Keeps the pieces of one token.
    class TokenPieces : public NullTextRenderer
    {
    public:
        explicit TokenPieces(const UnicodeFont* font) : font(font) {}

        void startToken(zevur::usubstring text, point pen);
        void emit(point p, double xEnd, zevur::usubstring text) { pieces.push_back({ p, xEnd, text }); }

        // The end of what is visible before the character. Within a token, the calls must not go back.
        point endBefore(const wchar_t* character);
        // The start of the piece that begins with the character of the last endBefore, if there is one.
        std::optional<point> startAt(const wchar_t* character) const;

    private:
        struct Piece
        {
            point start;
            double xEnd;
            zevur::usubstring text;
        };

        const UnicodeFont* const font;
        std::vector<Piece> pieces; // the first is the pen's place, which holds when nothing else shows
        size_t current = 0;        // the last one that begins before the character
        size_t measured = 0;       // how many of its characters have been measured
        float width = 0;           // of these
    };

    void goToToken(int64_t offset);
    void layOutToken();

    const TokenSequence& text;
    const unsigned layout;
    const FontLayoutInfo& fontLayout;
    const TokenBuffer* buffer = nullptr;
    int64_t bufferEnd = 0;
    int64_t reached = 0; // the last offset

    // The token that holds the offset
    int64_t tokenStart = 0;
    uint32_t index = 0; // in the buffer

    // From where on the tokens are laid out: those of other lines make no difference to its last one.
    struct
    {
        uint32_t index = 0;
        int64_t offset = 0;
        double top = 0;
    } line;
    bool mayPassLines = false;
    uint32_t laidOut = 0; // up to this token of the buffer

    TokenPieces pieces;
    TokenWordWrapper<TokenPieces> wrapper;
};
