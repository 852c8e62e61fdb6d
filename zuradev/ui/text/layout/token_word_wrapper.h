#pragma once

#include "base/numeric.h"
#include "zuradev/ui/text/layout/layout_info.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/selection/region_cursor.h"
#include "zuradev/ui/text/token/token_buffer.h"

constexpr double foldMarkerWidth = 20;

// What the layout walk tells its renderer. A renderer hides those of these operations that it has a use for.
struct NullTextRenderer
{
    // A word, a character or a line feed with its top left corner, below the row's padding. The text of a fold marker
    // is empty, and stands in its token where the fold begins.
    void emit(point, double /*xEnd*/, zevur::usubstring) {}

    // Called at the first content of a line, at the end of a line without any (blank), and where wrapping begins a row.
    void recordIndent(double /*textTop*/, float /*lineAdvance*/, float /*indentWidth*/, bool /*blank*/,
                      uint16_t /*level*/, const LevelCounters&)
    {}

    void recordFoldMarker(double /*x*/, double /*textTop*/, double /*width*/) {}

    // Called where a region ends, in a walk that shows only regions.
    void renderSelection() {}
};

// The one walk that places tokens: with tab stops, wrapped rows and fold markers. Measuring, drawing and finding
// positions differ only in the renderer that gets the pieces, so a character is always drawn where the caret finds it.
template <class R>
class TokenWordWrapper
{
public:
    using usubstring = zevur::usubstring;

    // It borrows all three. The widths that the tokens remember are used when they are those of the layout's font.
    TokenWordWrapper(const LayoutInfo& info, const UnicodeFont* widthFont, R& renderer)
        : fontLayout(info.fontLayout), wrapWidth(info.wrapWidth), indentSubsequentLines(info.indentSubsequentLines),
          tokensKnowWidth(widthFont == fontLayout.font), lineAdvance(fontLayout.lineAdvance()),
          newlineWidth(fontLayout.font->charWidth('\n')), folds(info.folds->regions), renderer(renderer)
    {}

    // Takes the walk up at an offset of the text, in the row with that top. The tokens of the buffer follow, from that
    // index on.
    void resume(const WrapState& at, double top, int64_t offset, const TokenBuffer& buffer, uint32_t index = 0)
    {
        state = at;
        y = top;
        position = offset;
        folds.seek(offset);
        tokens = &buffer;
        next = index;
    }

    void processToken(const Token* token)
    {
        ++next;
        const usubstring text = token->text();
        if (folds.touches(position + token->length()))
            return processStretches(token, text);
        position += token->length();
        if (text.front() == '\n')
            processNewLine(text);
        else if (text.front() == '\t')
            processTab(text, token);
        else
            processWord(text, widthOf(token), token);
    }

    // Lays out all of the token, but the renderer gets only what lies in the range, a stretch of the token's text.
    void processPartialToken(const Token* token, usubstring range)
    {
        ++next;
        processStretches(token, range);
    }

    double textTop() const { return y + fontLayout.linePaddingTop; }

    // The next fold; while the renderer hears of a marker, its own.
    const RegionCursor& foldCursor() const { return folds; }

    WrapState state;
    double y = 0;         // the top of the current row
    int64_t position = 0; // of the next character
    bool wrapped = false; // a piece has reached the wrap width

private:
    // Sums of fractional widths are not exact, and must not lift a line to the next level.
    static constexpr double indentTolerance = 0.01;

    struct VisibleStretch
    {
        usubstring text;
        bool startsFold;
    };

    [[gnu::noinline]] void processStretches(const Token* token, usubstring range)
    {
        for (usubstring rest = token->text(); !rest.empty();)
        {
            const auto [stretch, startsFold] = visibleRegion(rest);
            if (startsFold)
                emitFoldMarker({ rest.begin(), rest.begin() }, range);
            if (!stretch.empty())
                processPartialString(stretch, token, range);
            rest = { stretch.end(), rest.end() };
        }
    }

    float widthOf(const Token* token) const
    {
        if (!tokensKnowWidth)
            return fontLayout.font->stringWidth(token->text());
        if (token->width < 0) [[unlikely]]
            token->calculateWidth(fontLayout.font);
        return token->width;
    }

    // Passes the text up to the next fold or, inside one, up to its end. That gives an empty stretch there.
    VisibleStretch visibleRegion(usubstring text)
    {
        folds.advanceTo(position);
        const SelectionRegion fold = folds.current();
        const int64_t from = position;
        position = std::min(from + int64_t(text.size()), from < fold.a ? fold.a : fold.b);
        const wchar_t* end = text.begin() + (position - from);
        return { { from < fold.a ? text.begin() : end, end }, from == fold.a };
    }

    void emitFoldMarker(usubstring place, usubstring range)
    {
        if (!fits(state.x, foldMarkerWidth))
            wrapTo(state.wrapIndent);
        if (range.begin() <= place.begin() && place.begin() < range.end())
        {
            renderer.emit({ state.x, textTop() }, state.x + foldMarkerWidth, place);
            renderer.recordFoldMarker(state.x, textTop(), foldMarkerWidth);
        }
        state.x += foldMarkerWidth;
    }

    void processNewLine(usubstring piece) { processPartialNewLine(piece, piece); }
    void processTab(usubstring stretch, const Token* token) { processPartialTab(stretch, token, stretch); }

    // Nearly every word follows another and fits.
    void processWord(usubstring word, float width, const Token* token)
    {
        const bool mayGoOn = state.x + width >= longestJoined && !isBlank(word.back());
        if (!state.lineHasContent || mayGoOn || !fits(state.x, width)) [[unlikely]]
            return processPartialWord(word, width, token, word);
        renderer.emit({ state.x, textTop() }, state.x + width, word);
        state.x += width;
        state.unwrappedX += width;
    }

    void processPartialString(usubstring stretch, const Token* token, usubstring range)
    {
        if (stretch.front() == '\n')
            processPartialNewLine(stretch, range);
        else if (stretch.front() == '\t')
            processPartialTab(stretch, token, range);
        else
            processPartialWord(stretch, fontLayout.font->stringWidth(stretch), token, range);
    }

    void processPartialNewLine(usubstring piece, usubstring range)
    {
        if (!state.lineHasContent)
            recordIndent(true);
        partialEmit(piece, newlineWidth, range);
        state.x = state.unwrappedX = state.wrapIndent = 0;
        state.lineHasContent = false;
        y += lineAdvance;
    }

    [[gnu::noinline]] void processPartialTab(usubstring stretch, const Token* token, usubstring range)
    {
        for (const wchar_t& c : stretch)
            processPartialWord({ &c, &c + 1 }, fontLayout.charWidth(state.unwrappedX, c), token, range);
    }

    [[gnu::noinline]] void processPartialWord(usubstring word, float width, const Token* token, usubstring range)
    {
        if (!state.lineHasContent)
            processLineStart(word, width, token);
        const float whole = width + widthOfRest(word, width, token);
        if (fits(state.x, whole) || wrapBeforeWord(whole, token) || fits(state.x, width) ||
            wrapBeforeWord(width, token))
        {
            partialEmit(word, width, range);
            state.x += width;
        }
        else
            drawCharacterWrapped(state.unwrappedX, word, range);
        state.unwrappedX += width;
    }

    // A word goes on up to the next blank, over the brackets, stops and changes of scope at which tokens end. One that
    // would take more than half a row may break there, and so may the last one of a buffer.
    float widthOfRest(usubstring piece, float width, const Token* token) const
    {
        if (isBlank(piece.back()) || piece.size() < token->length() || !beginsWord())
            return 0;
        float rest = 0;
        int64_t end = position;
        for (uint32_t i = next; i < tokens->tokenCount(); ++i)
        {
            const Token& other = (*tokens)[i];
            end += other.length();
            if (other.isNewline() || other.text().front() == '\t' || folds.touches(end))
                break;
            rest += widthOf(&other);
            if (width + rest > longestJoined)
                return 0;
            if (isBlank(other.text().back()))
                break;
        }
        return rest;
    }

    // Whether the current token begins a word.
    bool beginsWord() const
    {
        if (next < 2)
            return true;
        const wchar_t before = (*tokens)[next - 2].text().back();
        return isBlank(before) || before == '\n';
    }

    static bool isBlank(wchar_t c) { return c == ' ' || c == '\t'; }

    void processLineStart(usubstring word, float width, const Token* token)
    {
        const float lead = token->allBlank ? width : measureLeadingWhitespace(state.unwrappedX, word, fontLayout);
        if (indentSubsequentLines)
            state.wrapIndent += lead;
        if (token->allBlank)
            return;
        state.lineHasContent = true;
        indentTo(truncate_to<uint16_t>(std::ceil((lead + state.unwrappedX - indentTolerance) / fontLayout.tabWidth)));
        recordIndent(false);
    }

    void indentTo(uint16_t level)
    {
        if (level < state.indentLevel)
            for (size_t depth = level; depth <= state.indentLevel && depth < state.levelCounters.size(); ++depth)
                ++state.levelCounters[depth];
        state.indentLevel = level;
    }

    // Begins a fresh row for the word. False, and no break, if that could not hold it either.
    bool wrapBeforeWord(float width, const Token* token)
    {
        wrapped = true;
        const double indent = state.wrapIndent + (token->isSourceCode() ? fontLayout.tabWidth : 0);
        if (!fits(indent, width))
            return false;
        wrapTo(indent);
        return true;
    }

    // Every row that this begins gets at least one character, however wide.
    void drawCharacterWrapped(double unwrappedX, usubstring text, usubstring range)
    {
        for (const wchar_t& c : text)
        {
            const float width = fontLayout.charWidth(unwrappedX, c);
            if (state.x > state.wrapIndent && !fits(state.x, width))
                wrapTo(state.wrapIndent);
            partialEmit({ &c, &c + 1 }, width, range);
            state.x += width;
            unwrappedX += width;
        }
    }

    // A tab is always a piece of its own, so no part of a piece needs the tab stops.
    void partialEmit(usubstring piece, float width, usubstring range)
    {
        const usubstring part = zevur::intersection(piece, range);
        if (part.begin() >= part.end())
            return;
        double x = state.x;
        if (part.size() < piece.size())
        {
            x += fontLayout.font->stringWidth({ piece.begin(), part.begin() });
            width = fontLayout.font->stringWidth(part);
        }
        renderer.emit({ x, textTop() }, x + width, part);
    }

    bool fits(double x, double width) const { return x + width < wrapWidth; }

    void wrapTo(double x)
    {
        wrapped = true;
        y += lineAdvance;
        state.x = x;
        recordIndent(false);
    }

    void recordIndent(bool blank)
    {
        renderer.recordIndent(textTop(), lineAdvance, fontLayout.tabWidth, blank, state.indentLevel,
                              state.levelCounters);
    }

    const FontLayoutInfo& fontLayout;
    const double wrapWidth;
    const double longestJoined = wrapWidth / 2;
    const bool indentSubsequentLines;
    const bool tokensKnowWidth;
    const float lineAdvance;
    const float newlineWidth;
    RegionCursor folds;
    const TokenBuffer* tokens = nullptr;
    uint32_t next = 0; // the token in it that comes next
    R& renderer;
};
