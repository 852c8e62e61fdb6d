#include "zuradev/ui/control/scroll_anchor.h"

#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/text_buffer_selection.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char anchor_key[] = "scroll_position";

// At an offset where a row wraps, this is the next one.
double text_top(const SP<TextBufferView>& view, int64_t row_start)
{
    return view->pointToView(row_start, 0).y;
}

} // namespace

void scroll_anchor::set(const SP<TextBufferView>& view, point position)
{
    const int64_t row_start = view->viewToPoint({ 0, position.y + calc_room_above_text(view) });
    tracked_offset = { position.x, position.y - text_top(view, row_start) };
    view->selection()->auxSelection(anchor_key) = { .regions = SelectionSet({ row_start, row_start }),
                                                    .flags = AuxSelection::StayAtInsertPoint,
                                                    .beyondUndo = true };
}

point scroll_anchor::position(const SP<TextBufferView>& view) const
{
    const AuxSelection* row = view->selection()->findAuxSelection(anchor_key);
    if (!row || row->regions.empty())
        return view->renderTranslation();
    return { tracked_offset.x, text_top(view, row->regions.back().begin()) + tracked_offset.y };
}
