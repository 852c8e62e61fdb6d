#include "zuradev/ui/text/layout/view_to_point_extractor.h"

namespace
{

// A caret is drawn a little to the left of its boundary, and the pointer aims at the caret.
constexpr double pointerBias = 1;
constexpr double rowTolerance = 0.001;

} // namespace

// Far to the side all boundaries would be equally near, once their distances are rounded.
TrackingTextRenderer::TrackingTextRenderer(const FontLayoutInfo& fontLayout, point target)
    : fontLayout(fontLayout), lineAdvance(fontLayout.lineAdvance()),
      targetX(std::clamp(target.x - pointerBias, -1.0, 1e13)), targetY(target.y)
{}

void TrackingTextRenderer::emit(point p, double xEnd, zevur::usubstring text)
{
    if (text.empty())
        return;
    int64_t offset = tokenOffset + (text.begin() - currentToken->text().begin());
    if (text.front() == '\t')
        return offerEnds(p.y, { p.x, xEnd }, { offset, offset + 1 });
    if (text.front() == '\n')
    {
        // The row after a line feed may have no piece of its own.
        if (considerRow(p.y))
            offer(p.x, offset);
        if (considerRow(p.y + lineAdvance))
            offer(0, offset + 1);
        return;
    }

    if (!considerRow(p.y))
        return;
    offer(p.x, offset);
    for (wchar_t c : text)
        offer(p.x += fontLayout.font->charWidth(c), ++offset);
}

// No piece need stand beside a marker, as at the ends of the text or between two folds.
void TrackingTextRenderer::recordFoldMarker(double x, double textTop, double width)
{
    offerEnds(textTop, { x, x + width }, folds->current());
}

void TrackingTextRenderer::offerEnds(double textTop, RowStretch stretch, SelectionRegion text)
{
    if (!considerRow(textTop))
        return;
    offer(stretch.x0, text.a);
    offer(stretch.x1, text.b);
}

bool TrackingTextRenderer::considerRow(double textTop)
{
    const double centre = textTop + 0.5 * lineAdvance;
    if (!(std::abs(centre - targetY) < std::abs(bestLineCentre - targetY) + rowTolerance))
        return false;
    if (std::exchange(bestLineCentre, centre) != centre)
        bestX = nowhere;
    return true;
}

void TrackingTextRenderer::offer(double x, int64_t offset)
{
    if (std::abs(x - targetX) > std::abs(bestX - targetX))
        return;
    best = offset;
    bestX = x;
}

ViewToPointExtractor::ViewToPointExtractor(const LayoutTracker& tracker, unsigned layout, point p)
    : CharacterAccumulatingVisitor({ tracker, layout, { p.x, p.y, p.x + 1, p.y + 1 } }), renderer(info.fontLayout, p),
      wrapper(info, tracker.widthFont(), renderer)
{
    renderer.folds = &wrapper.foldCursor();
}

bool ViewToPointExtractor::takesUnread(const BufferSpan& span)
{
    if (skips(span))
        return true;
    const std::optional<RowStretch> stretch = stretchBesideArea(span);
    if (stretch)
        renderer.offerEnds(y + info.fontLayout.linePaddingTop, *stretch, { offset, offset + span.characters });
    return stretch.has_value();
}

void ViewToPointExtractor::visitTokens(const TokenBuffer& buffer)
{
    wrapper.resume(buffer.layouts[layout].start, y, offset, buffer);
    for (uint32_t i = passLinesAbove(buffer); i < buffer.tokenCount() && wrapper.y < area.y1 + lineAdvance; ++i)
    {
        renderer.currentToken = &buffer[i];
        renderer.tokenOffset = wrapper.position;
        wrapper.processToken(&buffer[i]);
    }
}

// Lines that end well above the point need no layout. Answers the first token behind them.
uint32_t ViewToPointExtractor::passLinesAbove(const TokenBuffer& buffer)
{
    const LayoutExtents& extents = buffer.layouts[layout].own;
    if (extents.wrapped || extents.folded)
        return 0;
    uint32_t lineIndex = 0;
    int64_t lineOffset = offset, position = offset;
    double lineTop = y;
    for (uint32_t i = 0; i < buffer.tokenCount() && lineTop + 2 * lineAdvance < area.y0; ++i)
    {
        position += buffer[i].length();
        if (!buffer[i].isNewline())
            continue;
        lineTop += lineAdvance;
        lineIndex = i + 1;
        lineOffset = position;
    }
    if (lineIndex > 0)
        wrapper.resume(WrapState(), lineTop, lineOffset, buffer, lineIndex);
    return lineIndex;
}
