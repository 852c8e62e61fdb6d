#include "zuradev/ui/text/editing/fields.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

void enterAndShowField(const SP<TextBufferView>& view)
{
    enterCurrentField(view);
    if (!view->selectionSet().empty())
        translateViewToShowRegion(view, view->selectionSet().back(), true);
}

} // namespace

bool hasPrevField(const SP<TextBufferView>& view)
{
    return view->selection()->trackedRegionStack().currentIndex() > 0;
}

bool hasNextField(const SP<TextBufferView>& view)
{
    const TrackedRegionStack& fields = view->selection()->trackedRegionStack();
    return fields.currentIndex() + 1 < fields.size();
}

void nextField(const SP<TextBufferView>& view)
{
    if (!hasNextField(view))
        return;
    view->selection()->mutableTrackedRegionStack().next();
    enterAndShowField(view);
    if (!hasNextField(view))
        clearFields(view);
}

void prevField(const SP<TextBufferView>& view)
{
    if (!hasPrevField(view))
        return;
    view->selection()->mutableTrackedRegionStack().prev();
    enterAndShowField(view);
}

void clearFields(const SP<TextBufferView>& view)
{
    view->selection()->clearProtectedRegions();
}

void enterCurrentField(const SP<TextBufferView>& view)
{
    TextBufferSelection& state = *view->selection();
    state.trackedRegionStack().recalculateGreedyPoints(state.mutableTrackedPoints());
    state.applyCurrentTrackedRegions();
}
