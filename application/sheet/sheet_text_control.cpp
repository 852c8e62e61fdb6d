#include "application/sheet/sheet_text_control.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool has_caret_in_sight(const TextBufferView& view)
{
    const interval2d seen = view.viewArea();
    const int64_t first = view.viewToPoint({ seen.x0, seen.y0 }), last = view.viewToPoint({ seen.x1, seen.y1 });
    return std::ranges::any_of(view.selectionSet(), [&](SelectionRegion region) {
        if (region.b < first || region.b > last)
            return false;
        const point caret = view.pointToView(region.b, region.xpos);
        return seen.x0 <= caret.x && caret.x <= seen.x1 && seen.y0 <= caret.y && caret.y < seen.y1;
    });
}

} // namespace

void sheet_text_control::on_viewport_changed(rect visible, rect destination)
{
    const bool may_lose_caret = visible.height() < view->viewport.height && has_caret_in_sight(*view);
    zuradev_text_control::on_viewport_changed(visible, destination);
    if (may_lose_caret)
        translateViewToShowSelection(view, false);
}
