#include "zuradev/ui/text/editing/show_in_view.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Without word wrap, so many characters stay in sight to the right of a caret.
constexpr int charactersAhead = 3;

// Scrolling goes down by whole pixels, and leaves what it shows on the edge.
bool isInside(const interval2d& bounds, point p)
{
    return bounds.x0 <= p.x && p.x <= bounds.x1 && bounds.y0 <= p.y && p.y < bounds.y1 + 1;
}

// How far a coordinate lies before or behind a range.
double excess(double value, double low, double high)
{
    return value - std::clamp(value, low, high);
}

// At a soft wrap the xpos tells which of two rows the position is in.
point unfoldAndLocate(const SP<TextBufferView>& view, int64_t pos, double xpos = SelectionRegion::noXpos)
{
    pos = view->buffer()->storage().clamped(pos);
    view->unfold({ pos, pos });
    return view->pointToView(pos, xpos);
}

void scrollBy(const SP<TextBufferView>& view, point distance)
{
    const point target = view->translation() + distance;
    const point maximum = view->maximumTranslation();
    view->setTranslation({ std::clamp(target.x, 0.0, maximum.x), std::clamp(target.y, 0.0, maximum.y) }, true);
}

// The first of the carets that lie nearest to the bounds, or none when one is inside. Finding a caret's place is dear,
// so the search spreads from the top of the bounds, and only as far as a nearer one could be.
std::optional<SelectionRegion> nearestCaretOutOfSight(const SP<TextBufferView>& view, const SelectionSet& set)
{
    const interval2d bounds = visibleTextBounds(view);
    const auto placeOf = [&](SelectionRegion region) { return view->pointToView(region.b, region.xpos); };
    // Without a look at places far below, up to which the text would have to be lexed.
    const int64_t top = view->viewToPoint({ bounds.x0, bounds.y0 });
    const auto isAbove = [&](SelectionRegion region) { return region.b < top; };
    const auto firstBelowTop = std::partition_point(set.begin(), set.end(), isAbove);

    std::pair<double, SelectionRegion> nearest(INFINITY, {});
    const auto mayGoOnFrom = [&](SelectionRegion region, point p) {
        nearest = std::min(nearest, { distanceFrom(bounds, p), region });
        return std::abs(excess(p.y, bounds.y0, bounds.y1)) <= nearest.first;
    };
    for (auto region = firstBelowTop; region != set.end(); ++region)
    {
        const point p = placeOf(*region);
        if (isInside(bounds, p))
            return std::nullopt;
        if (!mayGoOnFrom(*region, p))
            break;
    }
    for (auto region = firstBelowTop; region-- != set.begin();)
        if (!mayGoOnFrom(*region, placeOf(*region)))
            break;
    return nearest.second;
}

void showPlace(const SP<TextBufferView>& view, point p, bool center)
{
    const interval2d bounds = visibleTextBounds(view);
    if (!isInside(bounds, p))
    {
        double dy = excess(p.y, bounds.y0, bounds.y1);
        // A row begins above its text. Going up to the first must not stop short of the top.
        if (dy < 0)
            dy -= std::max(view->style().geometry.linePaddingTop, 0.f);
        const double further = center && dy != 0 ? std::copysign((bounds.y1 - bounds.y0) / 2, dy) : 0;
        scrollBy(view, { excess(p.x, bounds.x0, bounds.x1), std::floor(dy + further) });
    }
    view->selection()->checkForOutsideProtectedRegions();
}

} // namespace

void translateViewToShowPoint(const SP<TextBufferView>& view, int64_t pos, bool center)
{
    showPlace(view, unfoldAndLocate(view, pos), center);
}

void translateViewToShowPointAtCenter(const SP<TextBufferView>& view, int64_t pos)
{
    const point p = unfoldAndLocate(view, pos);
    const interval2d bounds = visibleTextBounds(view);
    scrollBy(view, { excess(p.x, bounds.x0, bounds.x1), std::floor(p.y - (bounds.y0 + bounds.y1) / 2) });
}

void translateViewToShowPointAtTop(const SP<TextBufferView>& view, int64_t pos)
{
    view->setTranslation({ 0, unfoldAndLocate(view, pos).y }, true);
}

void translateViewToShowRegion(const SP<TextBufferView>& view, SelectionRegion region, bool center)
{
    if (!region.empty())
        translateViewToShowPoint(view, region.a, center);
    showPlace(view, unfoldAndLocate(view, region.b, region.xpos), center);
}

void translateViewToShowSelectionSet(const SP<TextBufferView>& view, const SelectionSet& set, bool center)
{
    view->openFoldsAround(set);
    if (const auto caret = set.empty() ? std::nullopt : nearestCaretOutOfSight(view, set))
        showPlace(view, unfoldAndLocate(view, caret->b, caret->xpos), center);
}

void translateViewToShowSelection(const SP<TextBufferView>& view, bool center)
{
    translateViewToShowSelectionSet(view, view->selectionSet(), center);
}

bool isInSight(const SP<TextBufferView>& view, SelectionRegion caret)
{
    return isInside(visibleTextBounds(view), view->pointToView(caret.b, caret.xpos));
}

bool isAnyCaretInSight(const SP<TextBufferView>& view)
{
    return !nearestCaretOutOfSight(view, view->selectionSet());
}

interval2d visibleTextBounds(const SP<TextBufferView>& view)
{
    const double margin = view->style().geometry.wordWrap ? 0 : charactersAhead * view->font()->maxCharWidth();
    const point size =
        view->screenToView({ view->viewport.width - margin, view->viewport.height - view->lineHeight() });
    const point corner = view->translation();
    return { corner.x, corner.y, corner.x + std::max(size.x, 0.0), corner.y + std::max(size.y, 0.0) };
}

double distanceFrom(const interval2d& area, point p)
{
    return std::min(length(p - point{ area.x0, area.y0 }), length(p - point{ area.x1, area.y1 }));
}
