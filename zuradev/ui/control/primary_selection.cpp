#include "zuradev/ui/control/primary_selection.h"

#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_queries.h"

namespace
{

constexpr char offered_key[] = "primary";

void collapse_to_carets(const SP<TextBufferView>& view)
{
    const ScopedAction action("", view->buffer());
    SelectionSet carets;
    for (const SelectionRegion region : view->selectionSet())
        carets.add({ region.b, region.b });
    view->mutableSelectionSet() = std::move(carets);
}

} // namespace

void primary_selection::advertise(px_window_t* window)
{
    if (!hasNonEmptySelectionRegion(view))
        return;
    view->selection()->auxSelection(
        offered_key) = { .regions = view->selectionSet(), .flags = AuxSelection::Hidden, .beyondUndo = true };
    px_advertise_selection(window, this);
}

bool primary_selection::is_current() const
{
    const AuxSelection* offered = view->selection()->findAuxSelection(offered_key);
    return offered && offered->regions == view->selectionSet();
}

void primary_selection::detach()
{
    if (while_owner)
        append_contents(&kept_text);
    view = nullptr;
}

void primary_selection::selection_gained()
{
    while_owner = this;
}

void primary_selection::selection_lost()
{
    const SP<primary_selection> until_return = std::move(while_owner);
    if (view && view_setting(view, "clear_selection", true) && hasNonEmptySelectionRegion(view))
        collapse_to_carets(view);
}

void primary_selection::extract_contents(string_buffer* out)
{
    if (view)
        append_contents(out);
    else
        out->append(kept_text);
}

void primary_selection::append_contents(string_buffer* out) const
{
    if (const AuxSelection* offered = view->selection()->findAuxSelection(offered_key))
        view->buffer()->appendJoined(offered->regions, out);
}
