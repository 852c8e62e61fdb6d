#include "zuradev/ui/text/layout/view_to_point_extractor.h"

namespace
{

// A caret is drawn a little to the left of its boundary, and the pointer aims at the caret.
constexpr double pointerBias = 1;
constexpr double rowTolerance = 0.001;

// Each row has a boundary, so none that lies further away than this many others can be the nearest.
constexpr double rowsAround = 3;

} // namespace

void TrackingTextRenderer::emit(point p, double xEnd, zevur::usubstring text)
{
    if (text.empty() || p.y < top)
        return;
    // A word that is longer than its row comes by the character.
    if (!pieces.empty() && continues(pieces.back(), p, text))
    {
        Piece& last = pieces.back();
        last.xEnd = xEnd;
        last.text = { last.text.begin(), text.end() };
        last.characters.b += std::ssize(text);
        return;
    }
    const int64_t offset = tokenOffset + (text.begin() - currentToken->text().begin());
    pieces.push_back({ p, xEnd, text, { offset, offset + std::ssize(text) } });
}

// The same word in the same row.
bool TrackingTextRenderer::continues(const Piece& piece, point p, zevur::usubstring text) const
{
    return text.begin() > currentToken->text().begin() && text.front() != '\t' && piece.text.end() == text.begin() &&
           piece.at.y == p.y;
}

void TrackingTextRenderer::recordFoldMarker(double x, double textTop, double width)
{
    if (textTop >= top)
        pieces.push_back({ { x, textTop }, x + width, {}, folds->current() });
}

OffsetFinder::OffsetFinder(const TokenSequence& text, unsigned layout, double top, double bottom)
    : text(text), layout(layout), top(top), bottom(bottom),
      lineAdvance(text.layoutInfo(layout).fontLayout.lineAdvance()), renderer(top - rowsAround * lineAdvance),
      wrapper(text.layoutInfo(layout), text.widthFont(), renderer)
{
    renderer.folds = &wrapper.foldCursor();
}

int64_t OffsetFinder::find(point p)
{
    std::swap(around, aroundLast);
    around.clear();
    ViewToPointExtractor extractor(*this, p);
    text.tokens().root()->visitBuffers(extractor);
    return text.clamped(extractor.nearest().value_or(p.y > 0 ? text.size() : 0));
}

const OffsetFinder::Pieces& OffsetFinder::layOut(const TokenBuffer& buffer, double y, int64_t offset)
{
    const auto known = std::ranges::find(aroundLast, &buffer, &LaidOut::buffer);
    if (known != aroundLast.end())
        return around.emplace_back(std::move(*known)).pieces;

    wrapper.resume(buffer.layouts[layout].start, y, offset, buffer);
    for (uint32_t i = passLinesAbove(buffer, y, offset);
         i < buffer.tokenCount() && wrapper.y < bottom + 1 + lineAdvance; ++i)
    {
        renderer.currentToken = &buffer[i];
        renderer.tokenOffset = wrapper.position;
        wrapper.processToken(&buffer[i]);
    }
    return around.emplace_back(&buffer, std::exchange(renderer.pieces, {})).pieces;
}

// Lines that end well above the points need no layout. Answers the first token behind them.
uint32_t OffsetFinder::passLinesAbove(const TokenBuffer& buffer, double y, int64_t offset)
{
    const LayoutExtents& extents = buffer.layouts[layout].own;
    if (extents.wrapped || extents.folded)
        return 0;
    uint32_t lineIndex = 0;
    int64_t lineOffset = offset, position = offset;
    double lineTop = y;
    for (uint32_t i = 0; i < buffer.tokenCount() && lineTop + 2 * lineAdvance < top; ++i)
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

// Far to the side all boundaries would be equally near, once their distances are rounded.
ViewToPointExtractor::ViewToPointExtractor(OffsetFinder& finder, point p)
    : CharacterAccumulatingVisitor({ finder.text, finder.layout, { p.x, p.y, p.x + 1, p.y + 1 } }), finder(finder),
      targetX(std::clamp(p.x - pointerBias, -1.0, 1e13)), targetY(p.y)
{}

bool ViewToPointExtractor::takesUnread(const BufferSpan& span)
{
    if (skips(span))
        return true;
    const std::optional<RowStretch> stretch = stretchBesideArea(span);
    if (stretch)
        offerEnds(y + info.fontLayout.linePaddingTop, *stretch, { offset, offset + span.characters });
    return stretch.has_value();
}

void ViewToPointExtractor::visitTokens(const TokenBuffer& buffer)
{
    const auto& pieces = finder.layOut(buffer, y, offset);
    const double reach = rowsAround * lineAdvance;
    auto piece = std::ranges::partition_point(pieces, [&](const auto& other) { return other.at.y < targetY - reach; });
    for (; piece != pieces.end() && piece->at.y < targetY + reach; ++piece)
        offerPiece(*piece);
}

void ViewToPointExtractor::offerPiece(const TrackingTextRenderer::Piece& piece)
{
    auto [at, xEnd, text, characters] = piece;
    // No piece need stand beside a fold marker, as at the ends of the text or between two folds.
    if (text.empty() || text.front() == '\t')
        return offerEnds(at.y, { at.x, xEnd }, characters);
    if (text.front() == '\n')
    {
        // The row after a line feed may have no piece of its own.
        if (considerRow(at.y))
            offer(at.x, characters.a);
        if (considerRow(at.y + lineAdvance))
            offer(0, characters.b);
        return;
    }

    if (!considerRow(at.y))
        return;
    offer(at.x, characters.a);
    for (const wchar_t c : text)
        offer(at.x += info.fontLayout.font->charWidth(c), ++characters.a);
}

void ViewToPointExtractor::offerEnds(double textTop, RowStretch stretch, SelectionRegion text)
{
    if (!considerRow(textTop))
        return;
    offer(stretch.x0, text.a);
    offer(stretch.x1, text.b);
}

bool ViewToPointExtractor::considerRow(double textTop)
{
    const double centre = textTop + 0.5 * lineAdvance;
    if (!(std::abs(centre - targetY) < std::abs(bestLineCentre - targetY) + rowTolerance))
        return false;
    if (std::exchange(bestLineCentre, centre) != centre)
        bestX = nowhere;
    return true;
}

void ViewToPointExtractor::offer(double x, int64_t offset)
{
    if (std::abs(x - targetX) > std::abs(bestX - targetX))
        return;
    best = offset;
    bestX = x;
}
