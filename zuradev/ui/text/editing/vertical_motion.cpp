#include "zuradev/ui/text/editing/vertical_motion.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/token_renderer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double noXpos = SelectionRegion::noXpos;

// Such a caret covers the last character of a region that was selected forwards.
bool hasBlockCaret(const SP<TextBufferView>& view)
{
    return view->overwrite != view->style().inverseCaretState;
}

std::vector<CaretStart> startsOf(const SP<TextBufferView>& view, const std::vector<SelectionRegion>& carets)
{
    const std::vector<point> places = view->layout()->caretsToView(carets);
    std::vector<CaretStart> starts;
    starts.reserve(carets.size());
    for (size_t i = 0; i < carets.size(); ++i)
        starts.push_back({ carets[i].b, { carets[i].xpos != noXpos ? carets[i].xpos : places[i].x, places[i].y } });
    return starts;
}

CaretStart startOf(const SP<TextBufferView>& view, int64_t pos, double xpos)
{
    return startsOf(view, { { pos, pos, xpos } }).front();
}

// The place of a text lies so far below the top of its row.
double paddingAbove(const SP<TextBufferView>& view)
{
    return std::max(view->style().geometry.linePaddingTop, 0.f);
}

// Half a line makes up for rounding.
bool hasRow(const SP<TextBufferView>& view, double y)
{
    return y >= 0 && y - paddingAbove(view) < view->viewExtents().y - view->lineHeight() / 2;
}

std::vector<int64_t> nearestTo(const SP<TextBufferView>& view, const std::vector<point>& aims)
{
    std::vector<int64_t> found = view->layout()->viewToPoints(aims);
    std::vector<SelectionRegion> carets;
    carets.reserve(aims.size());
    for (size_t i = 0; i < aims.size(); ++i)
        carets.emplace_back(found[i], found[i], aims[i].x);

    // An offset at a soft wrap belongs to two rows, and the xpos may have the caret stand in the other one. From there
    // the next step would come to the same place again.
    const std::vector<point> places = view->layout()->caretsToView(carets);
    for (size_t i = 0; i < aims.size(); ++i)
        if (const double missed = aims[i].y - places[i].y; std::abs(missed) >= view->lineHeight() / 2)
            found[i] = step_point(view, found[i], missed > 0);
    return found;
}

LineStep byLines(const SP<TextBufferView>& view, int lines, bool moveToLimit)
{
    return [&view, lines, moveToLimit](const std::vector<CaretStart>& starts) {
        std::vector<point> aims;
        aims.reserve(starts.size());
        for (const CaretStart& start : starts)
            aims.push_back(start.place + point{ 0, double(view->lineHeight()) * lines });

        const int64_t limit = lines > 0 ? view->buffer()->size() : 0;
        std::vector<int64_t> targets = nearestTo(view, aims);
        for (size_t i = 0; i < starts.size(); ++i)
        {
            const int64_t pos = starts[i].pos;
            if (lines == 0 || !hasRow(view, aims[i].y))
                targets[i] = pos;
            if (lines != 0 && moveToLimit && targets[i] == pos)
                targets[i] = limit;
        }
        return targets;
    };
}

SelectionSet steppedSelection(const SP<TextBufferView>& view, bool extend, bool upward, const LineStep& step)
{
    const SelectionSet& selection = view->selectionSet();
    const int64_t size = view->buffer()->size();
    std::vector<SelectionRegion> regions, carets;
    regions.reserve(selection.size());
    carets.reserve(selection.size());
    for (SelectionRegion region : selection)
    {
        if (!extend && !region.empty())
            region = collapsed(region, !upward);
        const int64_t from = region.b - (region.b > region.a && hasBlockCaret(view));
        regions.push_back(region);
        carets.emplace_back(from, from, region.xpos);
    }

    const std::vector<CaretStart> starts = startsOf(view, carets);
    const std::vector<int64_t> targets = step(starts);
    SelectionSet stepped;
    stepped.reserve(regions.size());
    for (size_t i = 0; i < regions.size(); ++i)
    {
        const int64_t covered = regions[i].b - starts[i].pos;
        stepped.add(withCaret(regions[i], extend, std::min(targets[i] + covered, size), starts[i].place.x));
    }
    return stepped;
}

// One axis of a translation after scrolling by units, or by as many whole ones as fit into the page.
double scrolled(double translation, double amount, double unit, double page, bool byPages, double maximum)
{
    const double distance = byPages ? std::floor(page / unit) * unit : unit;
    return amount == 0 || distance == 0 ? translation : std::clamp(translation - amount * distance, 0.0, maximum);
}

// Into the nearest of the rows that can be seen whole.
void pullCaretIntoSight(const SP<TextBufferView>& view, SelectionRegion caret)
{
    const double height = view->lineHeight();
    const point corner = view->translation();
    const double top = std::ceil(view->screenToView(corner).y / height) * height;
    const double bottom =
        std::floor(view->screenToView(corner + point{ 0, view->viewport.height }).y / height) * height;

    const point start = startOf(view, caret.b, caret.xpos).place;
    const double row = start.y - paddingAbove(view);
    const double nearest = std::clamp(row, top, std::max(top, bottom - height));
    if (nearest == row)
        return;
    const int64_t pos = view->viewToPoint({ start.x, nearest + paddingAbove(view) });
    view->mutableSelectionSet() = SelectionSet(withCaret(caret, false, pos, start.x));
}

} // namespace

bool shiftSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward, bool extend, bool moveToLimit)
{
    return adjustSelectionVertically(view, extend, !forward, byLines(view, forward ? 1 : -1, moveToLimit || extend));
}

bool canShiftSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward, bool extend)
{
    return canAdjustSelectionVertically(view, extend, !forward, byLines(view, forward ? 1 : -1, extend));
}

bool shiftSelectionRegionsByPages(const SP<TextBufferView>& view, bool forward, bool extend)
{
    const point start = view->translation();
    const int lines = int(view->viewport.height / view->lineHeight()) * (forward ? 1 : -1);
    const bool changed = adjustSelectionVertically(view, extend, !forward, byLines(view, lines, true));

    // A view that is scrolled past the end does not come back when paging down.
    const double last = view->maximumContainedTranslation().y;
    const double y = forward && start.y >= last ? start.y : std::clamp(start.y + view->lineHeight() * lines, 0.0, last);
    view->setTranslation({ start.x, y }, true);
    if (view->selectionSet().size() == 1)
        translateViewToShowRegion(view, view->selectionSet().front(), true);
    return changed;
}

void addSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward)
{
    SelectionSet regions = steppedSelection(view, false, !forward, byLines(view, forward ? 1 : -1, false));
    translateViewToShowSelectionSet(view, regions, false);
    // Merging a caret with its equal would cost it its xpos, and the next row would get two.
    for (const SelectionRegion region : view->selectionSet())
        if (!regions.contains(region))
            regions.add(region);
    view->mutableSelectionSet() = std::move(regions);
}

void scrollView(const SP<TextBufferView>& view, float lines, float columns, bool byPages, bool moveCaret)
{
    const point from = view->translation();
    const point maximum = view->maximumTranslation();
    const Viewport& viewport = view->viewport;
    view->setTranslation({ scrolled(from.x, columns, view->font()->emWidth(), viewport.width, byPages, maximum.x),
                           scrolled(from.y, lines, view->lineHeight(), viewport.height, byPages, maximum.y) },
                         true);

    const SelectionSet& selection = view->selectionSet();
    if (moveCaret && lines != 0 && selection.size() == 1 && selection.front().empty())
        pullCaretIntoSight(view, selection.front());
}

void resetXPositions(const SP<TextBufferView>& view)
{
    SelectionSet& selection = view->mutableSelectionSet();
    for (size_t i = 0; i < selection.size(); ++i)
        selection.unsafeAssign(i, { selection[i].a, selection[i].b });
}

int64_t _shiftTextPointByLines(const SP<TextBufferView>& view, int64_t pos, int lines, bool moveToLimit, double xpos)
{
    return byLines(view, lines, moveToLimit)({ startOf(view, pos, xpos) }).front();
}

bool adjustSelectionVertically(const SP<TextBufferView>& view, bool extend, bool upward, const LineStep& step)
{
    const SelectionSet regions = steppedSelection(view, extend, upward, step);
    const bool changed = regions != view->selectionSet();
    moveSelectionTo(view, regions);
    return changed;
}

// A selected region collapses in either direction.
bool canAdjustSelectionVertically(const SP<TextBufferView>& view, bool extend, bool /*upward*/, const LineStep& step)
{
    const auto moves = [&](SelectionRegion region) {
        return (!extend && !region.empty()) || step({ startOf(view, region.b, region.xpos) }).front() != region.b;
    };
    return std::ranges::any_of(view->selectionSet(), moves);
}
