#pragma once

#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/render/frame.h"
#include "zuradev/ui/text/style/colour_scheme.h"

// A piece of text with its top left corner on the canvas. The text is a token's, and lasts for the frame.
struct TextRecord
{
    bool startsWith(wchar_t c) const { return !text.empty() && text.front() == c; }

    point origin;
    double xEnd;
    zevur::usubstring text;
    const Style* style;
};

// What the renderers that draw have in common: the ways to put one run on the canvas.
class BaseVisualTextRenderer : public NullTextRenderer
{
public:
    enum Flags : unsigned
    {
        extendNewlineBackground = 1, // to the right edge of the area
        drawWhiteSpace = 2,
        plainUnderlines = 4, // in place of squiggles
    };

    BaseVisualTextRenderer(const Frame& frame, unsigned flags) : frame(frame), flags(flags) {}

    // Sets the style of the pieces that follow.
    void setStyle(const Style* next) { style = next; }

    // Marks a place without text: by an upright bar or, like a caret that overwrites, by one under the character.
    void emitCaret(point p, float height, float width, const fcolor& colour, bool horizontal) const;

protected:
    // A piece of the walk in the present style, unless nothing of it can show.
    std::optional<TextRecord> shownRun(point p, double xEnd, zevur::usubstring text) const
    {
        const TextRecord run{ { p.x, frame.toCanvas(p.y) }, xEnd, text, style };
        if (frame.showsRow(p.y) && (frame.showsColumns(p.x, xEnd) || run.startsWith('\n')))
            return run;
        return std::nullopt;
    }

    double lineTop(double textTop) const { return textTop - frame.fontLayout.linePaddingTop; }

    // Fills the whole height of a row between two x.
    void fillRow(double top, double x, double xEnd, const fcolor& colour) const;

    void drawRunBackground(const TextRecord& run) const;
    void drawTextRun(const TextRecord& run) const;
    void drawTextRunWithBackground(const TextRecord& run) const;
    // Draws the glyphs, or the mark of a tab.
    void drawCharacters(const TextRecord& run, UnicodeFont* font) const;
    void drawUnderline(const TextRecord& run, const fcolor& colour, HighlightOptions::Underline kind) const;

    const Frame& frame;
    const unsigned flags;
    const Style* style = nullptr;

private:
    void drawMisspelling(const TextRecord& run) const;
    void drawGlyphs(const TextRecord& run, UnicodeFont* font) const;
};
