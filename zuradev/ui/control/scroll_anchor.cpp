#include "zuradev/ui/control/scroll_anchor.h"

#include "zuradev/ui/text/buffer/text_buffer_selection.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char anchor_key[] = "scroll_position";

} // namespace

void scroll_anchor::set(const SP<TextBufferView>& view, point position)
{
    const int64_t line_start = beginningOfHardLine(view, view->viewToPoint(position));
    tracked_offset = position - view->pointToView(line_start);
    view->selection()->auxSelection(anchor_key) = { .regions = SelectionSet({ line_start, line_start }),
                                                    .flags = AuxSelection::StayAtInsertPoint,
                                                    .beyondUndo = true };
}

point scroll_anchor::position(const SP<TextBufferView>& view) const
{
    const AuxSelection* line = view->selection()->findAuxSelection(anchor_key);
    if (!line || line->regions.empty())
        return view->renderTranslation();
    return view->pointToView(line->regions.back().begin()) + tracked_offset;
}
