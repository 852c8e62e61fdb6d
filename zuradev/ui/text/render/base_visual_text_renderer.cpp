#include "zuradev/ui/text/render/base_visual_text_renderer.h"

#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/spelling/spell_checker.h"

namespace
{

constexpr float tabMarkOpacity = 0.35f;
constexpr double squiggleStep = 2;
constexpr unsigned maxSquigglePoints = 128;

void drawSquiggle(Canvas* canvas, double x, double xEnd, double y, const fcolor& colour)
{
    point points[maxSquigglePoints];
    unsigned count = 0;
    for (; x < xEnd && count < maxSquigglePoints; x += squiggleStep, count++)
        points[count] = { x, count % 2 ? y : y - squiggleStep };
    if (count == maxSquigglePoints)
        points[count - 1] = { xEnd, points[count - 2].y };
    canvas->drawPolyLine(points, count, colour);
}

} // namespace

void BaseVisualTextRenderer::emitCaret(point p, float height, float width, const fcolor& colour, bool horizontal) const
{
    const double x = std::floor(p.x), bottom = p.y + height;
    for (const double offset : { 0, 1 })
    {
        if (horizontal)
            frame.canvas->drawLine({ x, bottom + offset }, { x + width, bottom + offset }, colour);
        else
            frame.canvas->drawLine({ x - offset, p.y }, { x - offset, bottom }, colour);
    }
}

void BaseVisualTextRenderer::fillRow(double top, double x, double xEnd, const fcolor& colour) const
{
    frame.canvas->drawQuad({ std::floor(x), top, std::ceil(xEnd), top + frame.lineAdvance - 1 }, colour);
}

void BaseVisualTextRenderer::drawRunBackground(const TextRecord& run) const
{
    if (run.style->defaultBackground)
        return;
    const bool extend = (flags & extendNewlineBackground) && run.startsWith('\n');
    fillRow(lineTop(run.origin.y), run.origin.x, extend ? frame.area.x1 : run.xEnd, run.style->background);
}

void BaseVisualTextRenderer::drawTextRun(const TextRecord& run) const
{
    if (run.style->underline)
        drawMisspelling(run);
    drawCharacters(run, frame.fontLayout.variant(run.style->bold, run.style->italic));
}

void BaseVisualTextRenderer::drawMisspelling(const TextRecord& run) const
{
    const UnicodeFont* font = frame.fontLayout.font;
    TextRecord word = run;
    word.text = wordIn(run.text);
    word.origin.x += font->stringWidth({ run.text.begin(), word.text.begin() });
    word.xEnd = word.origin.x + font->stringWidth(word.text);
    drawUnderline(word, run.style->underlineColour,
                  flags & plainUnderlines ? HighlightOptions::solidUnderline : HighlightOptions::squigglyUnderline);
}

void BaseVisualTextRenderer::drawTextRunWithBackground(const TextRecord& run) const
{
    drawRunBackground(run);
    drawTextRun(run);
}

void BaseVisualTextRenderer::drawCharacters(const TextRecord& run, UnicodeFont* font) const
{
    if (run.text.empty() || run.startsWith('\n'))
        return;
    if (!run.startsWith('\t'))
        return drawGlyphs(run, font);
    if (!(flags & drawWhiteSpace))
        return;

    fcolor faint = run.style->foreground;
    faint.a *= tabMarkOpacity;
    // One height for every renderer, or the mark would jump when its tab is selected.
    const double middle = std::floor(run.origin.y + frame.lineAdvance / 2);
    frame.canvas->drawLine({ std::floor(run.origin.x) + 1, middle }, { std::ceil(run.xEnd) - 1, middle }, faint);
}

void BaseVisualTextRenderer::drawGlyphs(const TextRecord& run, UnicodeFont* font) const
{
    const color ink(run.style->foreground);
    const UnicodeFont* regular = frame.fontLayout.font;
    const auto sameWidth = [&](wchar_t c) { return font->charWidth(c) == regular->charWidth(c); };
    if (font == regular || std::ranges::all_of(run.text, sameWidth))
        return font->draw(run.origin, run.text, ink, flags & drawWhiteSpace);

    // A variant may borrow a character from another face than the regular font does, whose width the layout has used.
    point origin = run.origin;
    for (const wchar_t& c : run.text)
    {
        font->draw(origin, { &c, &c + 1 }, ink, flags & drawWhiteSpace);
        origin.x += regular->charWidth(c);
    }
}

void BaseVisualTextRenderer::drawUnderline(const TextRecord& run, const fcolor& colour,
                                           HighlightOptions::Underline kind) const
{
    const UnicodeFont* font = frame.fontLayout.font;
    const size_t underlined = run.text.view().find_last_not_of(L' ') + 1;
    if (underlined == 0)
        return;

    const double x = std::floor(run.origin.x);
    const double xEnd = std::ceil(run.xEnd) - font->stringWidth(run.text.substr(underlined));
    const double y = std::floor(run.origin.y) + font->lineHeight;
    if (kind == HighlightOptions::solidUnderline)
        frame.canvas->drawLine({ x, y }, { xEnd, y }, colour);
    else if (kind == HighlightOptions::stippledUnderline)
        frame.canvas->drawStippledLine({ x, y }, { xEnd, y }, colour);
    else if (kind == HighlightOptions::squigglyUnderline)
        drawSquiggle(frame.canvas, x, xEnd, y, colour);
}
