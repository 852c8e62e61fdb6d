#include "zuradev/ui/control/text_control.h"

#include "px/drag_and_drop.h"
#include "zuradev/ui/control/drop_scroll.h"
#include "zuradev/ui/control/text_drag_drop.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

bool zuradev_text_control::is_over_gutter(point in_window) const
{
    const ViewStyle& style = view->style();
    return style.showGutter && in_window.x < clipped_window_space_bounds().x1 + view->gutterWidth(style.lineNumbers);
}

px_cursor_t zuradev_text_control::text_cursor()
{
    return is_content_light() ? px_cursor_ibeam : px_cursor_ibeam_inverse;
}

bool zuradev_text_control::calculate_cursor(point position, px_cursor_t* cursor)
{
    *cursor = is_over_gutter(position) || can_drag_text_at(*this, position) ? px_cursor_arrow : text_cursor();
    return true;
}

bool zuradev_text_control::mouse_exit()
{
    fold_buttons.pointer_left();
    return false;
}

bool zuradev_text_control::sys_drag_query(px_shared_data* data, unsigned)
{
    return data->can_extract_string();
}

unsigned zuradev_text_control::sys_drag_enter(point position, px_shared_data* data, unsigned operations)
{
    return sys_drag_motion(position, data, operations);
}

unsigned zuradev_text_control::sys_drag_motion(point position, px_shared_data*, unsigned operations)
{
    carets.set_drop_point(position);
    restart_carets();
    scroll_for_drop(*this);
    return choose_drop_action(*this, position, operations);
}

void zuradev_text_control::sys_drag_exit(px_shared_data*)
{
    carets.set_drop_point(std::nullopt);
    update_carets();
}

bool zuradev_text_control::sys_drag_accept(point position, px_shared_data* data, unsigned)
{
    sys_drag_exit(data);
    if (!drop_text(*view, window_to_position(position), data))
        return false;
    acquire_input_focus();
    return true;
}
