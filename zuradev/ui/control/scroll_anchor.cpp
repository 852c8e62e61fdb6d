#include "zuradev/ui/control/scroll_anchor.h"

#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/text_buffer_selection.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char anchor_key[] = "scroll_position";

// Folding moves the rows, but leaves each its text.
LayoutInfo wrapping_of(const SP<TextBufferView>& view)
{
    LayoutInfo info = view->layoutInfo();
    info.folds = nullptr;
    return info;
}

// At an offset where a row wraps, this is the next one.
double row_place(const SP<TextBufferView>& view, int64_t row_start)
{
    return view->pointToView(row_start, 0).y;
}

} // namespace

void scroll_anchor::set(const SP<TextBufferView>& view, point position)
{
    // Without a size the view does not know its rows. Until it has one, the position counts from the start of the text.
    const bool has_rows = view->viewport.height > 0;
    const int64_t row_start = has_rows ? view->viewToPoint({ 0, position.y + calc_room_above_text(view) }) : 0;
    const int64_t line_start = beginningOfHardLine(view, row_start);
    tracked_offset = { position.x, position.y - view->pointToView(line_start).y };
    wrapping = has_rows ? std::optional(wrapping_of(view)) : std::nullopt;
    characters_before = row_start - line_start;
    height_before = position.y - row_place(view, row_start);
    view->selection()->auxSelection(anchor_key) = { .regions = SelectionSet({ line_start, line_start }),
                                                    .flags = AuxSelection::StayAtInsertPoint,
                                                    .beyondUndo = true };
}

point scroll_anchor::position(const SP<TextBufferView>& view)
{
    const AuxSelection* line = view->selection()->findAuxSelection(anchor_key);
    if (!line || line->regions.empty())
        return view->renderTranslation();
    const int64_t line_start = line->regions.back().begin();
    const double line_place = view->pointToView(line_start).y;
    if (!wrapping)
    {
        const point asked_for = { tracked_offset.x, line_place + tracked_offset.y };
        if (view->viewport.height > 0)
            set(view, asked_for);
        return asked_for;
    }
    if (LayoutInfo present = wrapping_of(view); wrapping != present)
    {
        // The line may have been split since, so this may lie in one of those behind it.
        const int64_t row_start = std::min(line_start + characters_before, view->buffer()->size());
        tracked_offset.y = row_place(view, row_start) + height_before - line_place;
        wrapping = std::move(present);
    }
    return { tracked_offset.x, line_place + tracked_offset.y };
}
