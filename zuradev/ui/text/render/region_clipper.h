#pragma once

#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/selection/region_cursor.h"

// Stands between a walk over whole tokens and a renderer R that is to see only what lies in a set of regions. It
// measures each character once, also where a word holds thousands of regions.
template <class R>
class RegionClipper : public NullTextRenderer
{
public:
    // It borrows all three.
    RegionClipper(R& renderer, const SelectionSet& regions, const UnicodeFont* font)
        : renderer(renderer), cursor(regions), font(font)
    {}

    const RegionCursor& regions() const { return cursor; }

    // To be called at each step of the walk. Tells the renderer of the region that ends there.
    void advanceTo(int64_t position)
    {
        if (cursor.current().b > position)
            return;
        renderer.renderSelection();
        cursor.advanceTo(position);
    }

    // To be called after the walk, which may have left a region open.
    void finish()
    {
        if (!cursor.atEnd())
            renderer.renderSelection();
    }

    // Tells whose pieces follow, and where that token begins.
    void enter(const Token& token, int64_t position)
    {
        tokenText = token.text().begin();
        tokenStart = position;
    }

    void emit(point p, double xEnd, zevur::usubstring piece)
    {
        const int64_t begin = tokenStart + (piece.begin() - tokenText), end = begin + int64_t(piece.size());
        advanceTo(begin);
        if (const SelectionRegion region = cursor.current(); region.a <= begin && end <= region.b)
            renderer.emit(p, xEnd, piece);
        else if (region.a < end)
            emitParts(p, piece, begin, end);
    }

    // Passes on a stretch of a region whose text nobody has looked at.
    void emitUnread(point p, double xEnd) { renderer.emit(p, xEnd, {}); }

    void setStyle(const Style* style) { renderer.setStyle(style); }

    void recordIndent(double textTop, float lineAdvance, float indentWidth, bool blank, uint16_t level,
                      const LevelCounters& counters)
    {
        renderer.recordIndent(textTop, lineAdvance, indentWidth, blank, level, counters);
    }

private:
    void emitParts(point p, zevur::usubstring piece, int64_t begin, int64_t end)
    {
        const wchar_t* measured = piece.begin();
        float width = 0; // up to there
        for (; cursor.touches(end); advanceTo(cursor.current().b))
        {
            const SelectionRegion region = cursor.current();
            const zevur::usubstring part(piece.begin() + (std::max(region.a, begin) - begin),
                                         piece.begin() + (std::min(region.b, end) - begin));
            for (; measured < part.begin(); ++measured)
                width += font->charWidth(*measured);
            const double x = p.x + width;
            renderer.emit({ x, p.y }, x + font->stringWidth(part), part);
            if (region.b > end)
                return;
        }
    }

    R& renderer;
    RegionCursor cursor;
    const UnicodeFont* const font;
    const wchar_t* tokenText = nullptr;
    int64_t tokenStart = 0;
};
