#include "zuradev/ui/text/render/selection_shape.h"

#include "zuradev/ui/text/render/canvas.h"

namespace
{

constexpr double cut = 2;
constexpr double sameLineTolerance = 0.001;

rect between(point a, point b)
{
    return { std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y) };
}

} // namespace

struct SelectionShape::Corner
{
    enum Kind
    {
        straight,
        convex,
        concave,
    };

    Corner(const SelectionRecord& span, double y, point extent, const SelectionRecord* neighbour)
        : inner{ (extent.x < 0 ? span.x0 : span.x1) - extent.x, y - extent.y }, extent(extent)
    {
        if (!neighbour)
            return;
        const double beyondNeighbour = extent.x < 0 ? neighbour->x0 - span.x0 : span.x1 - neighbour->x1;
        kind = beyondNeighbour == 0 ? straight : beyondNeighbour > 0 ? convex : concave;
    }

    point inner;
    point extent; // from there outwards
    Kind kind = convex;
};

SelectionShape::SelectionShape(Canvas* canvas, double lineAdvance, const Look& look)
    : look(look), canvas(canvas), lineAdvance(lineAdvance), pixel(1 / canvas->dpi_scale_factor())
{}

void SelectionShape::addRun(double lineTop, double x, double xEnd)
{
    // A region has no holes: what seems to be one lies outside the view, and was not walked.
    if (!spans.empty() && std::abs(spans.back().y - lineTop) < sameLineTolerance)
        spans.back().x1 = std::ceil(xEnd);
    else
        spans.push_back({ lineTop, std::floor(x) - 1, std::ceil(xEnd) });
}

void SelectionShape::drawSelectionShape()
{
    for (size_t i = 0; i < spans.size(); i++)
        drawSpan(i > 0 ? &spans[i - 1] : nullptr, spans[i], i + 1 < spans.size() ? &spans[i + 1] : nullptr);
    spans.clear();
}

void SelectionShape::drawSpan(const SelectionRecord* previous, const SelectionRecord& span, const SelectionRecord* next)
{
    const double top = span.y, bottom = top + lineAdvance;
    if (look.fill)
    {
        const double right = span.x1 + pixel;
        canvas->drawRect({ span.x0 + cut, top, right - cut, top + cut }, look.fillColour);
        canvas->drawRect({ span.x0, top + cut, right, bottom - cut + pixel }, look.fillColour);
        canvas->drawRect({ span.x0 + cut, bottom - cut, right - cut, bottom + pixel }, look.fillColour);
    }

    for (const Corner& corner :
         { Corner(span, top, { -cut, -cut }, previous), Corner(span, top, { cut, -cut }, previous),
           Corner(span, bottom, { -cut, cut }, next), Corner(span, bottom, { cut, cut }, next) })
    {
        if (look.fill)
            fillSelectionCorner(corner);
        if (look.outline && corner.kind != Corner::straight)
            addOutlineCorner(corner);
    }
}

void SelectionShape::fillSelectionCorner(const Corner& corner)
{
    // The fill includes the pixels of the outline, which lie right of and below its coordinates.
    const auto [w, h] = corner.extent;
    const point inner = corner.inner + point{ w > 0 ? pixel : 0, h > 0 ? pixel : 0 };
    const auto fill = [&](point from, point to) {
        canvas->drawRect(between(inner + from, inner + to), look.fillColour);
    };

    if (corner.kind != Corner::convex)
        fill({ 0, 0 }, { w, h });

    // Smaller pixels leave room to fill under the diagonal.
    if (pixel == 1)
        return;
    if (corner.kind == Corner::convex)
        fill({ 0, 0 }, { w / 2, h / 2 });
    else if (corner.kind == Corner::concave)
        fill({ w, h / 4 }, { 1.5 * w, 3 * h / 4 });
}

void SelectionShape::addOutlineCorner(const Corner& corner)
{
    const auto [w, h] = corner.extent;
    const point onSide = corner.inner + point{ w, 0 };
    const point onEdge = corner.inner + point{ corner.kind == Corner::concave ? 2 * w : 0, h };

    std::vector<point>& side = w < 0 ? leftSide : rightSide;
    side.push_back(h > 0 ? onSide : onEdge);
    side.push_back(h > 0 ? onEdge : onSide);
}

void SelectionShape::flushSelectionOutline()
{
    if (rightSide.empty())
        return;
    rightSide.insert(rightSide.end(), leftSide.rbegin(), leftSide.rend());
    rightSide.push_back(rightSide.front());
    canvas->drawPolyLine(rightSide.data(), unsigned(rightSide.size()), look.borderColour);
    rightSide.clear();
    leftSide.clear();
}
