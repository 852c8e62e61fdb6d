#include "zuradev/ui/text/editing/selection_operations.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/region_navigation.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Selects what the function adds to a set for each region, as one step that may be undone softly.
template <class Function>
void splitEachRegion(const SP<TextBufferView>& view, const char* command, Function split)
{
    const ScopedAction action(command, view->buffer(), true);
    SelectionSet pieces;
    for (const SelectionRegion region : view->selectionSet())
        split(region, pieces);
    view->mutableSelectionSet() = std::move(pieces);
}

} // namespace

void selectAll(const SP<TextBufferView>& view)
{
    view->mutableSelectionSet() = SelectionSet({ 0, view->buffer()->size() });
}

void singleSelection(const SP<TextBufferView>& view)
{
    const ScopedAction action("single_selection", view->buffer(), true);
    if (!view->selectionSet().empty())
        selectAndShowRegion(view, view->selectionSet().front());
}

void splitSelection(const SP<TextBufferView>& view)
{
    splitEachRegion(view, "split_selection", [](SelectionRegion region, SelectionSet& out) {
        if (region.empty())
            return out.add(region);
        out.add({ region.begin(), region.begin() });
        out.add({ region.end(), region.end() });
    });
}

void splitSelectionIntoLines(const SP<TextBufferView>& view)
{
    splitEachRegion(view, "split_selection_into_lines",
                    [&](SelectionRegion region, SelectionSet& out) { splitIntoLines(view, region, out); });
}

void invertSelection(const SP<TextBufferView>& view)
{
    const ScopedAction action("invertSelection", view->buffer(), true);
    SelectionSet gaps;
    int64_t start = 0;
    const auto addGapUntil = [&](int64_t end) {
        if (start < end)
            gaps.add({ start, end });
    };
    for (const SelectionRegion region : view->selectionSet())
    {
        addGapUntil(region.begin());
        start = region.end();
    }
    addGapUntil(view->buffer()->size());
    view->mutableSelectionSet() = gaps.empty() ? SelectionSet({ 0, 0 }) : std::move(gaps);
}

void moveSelectionTo(const SP<TextBufferView>& view, const SelectionSet& regions)
{
    SelectionSet& selection = view->mutableSelectionSet() = regions;

    const uint32_t edits = view->buffer()->editCount();
    trimAfterMotion(view);
    // An edit makes carets forget their columns.
    if (view->buffer()->editCount() != edits && selection.size() == regions.size())
        for (size_t i = 0; i < regions.size(); ++i)
            selection.unsafeAssign(i, { selection[i].a, selection[i].b, regions[i].xpos });

    translateViewToShowSelection(view, false);
}
