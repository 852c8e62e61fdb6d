#include "ui/widgets/drag_resizer.h"

#include "ui/widgets/drag_events.h"

namespace
{

constexpr double min_remaining_extent = 50;
constexpr double band_half_width = 3;

constexpr double max_snap_speed = 150;
constexpr double snap_distance = 5;
constexpr double unsnap_distance = 8;

bool is_horizontal(control_side side)
{
    return side == control_side::left || side == control_side::right;
}

double maximum_size(const control* c, control_side side)
{
    const rect& parent = c->parent()->bounds();
    return (is_horizontal(side) ? parent.width() : parent.height()) - min_remaining_extent;
}

px_cursor_t resize_cursor(bool horizontal, bool can_shrink, bool can_grow)
{
    const unsigned shrink = horizontal ? px_cursor_resize_left : px_cursor_resize_down;
    const unsigned grow = horizontal ? px_cursor_resize_right : px_cursor_resize_up;
    return px_cursor_t((can_shrink ? shrink : 0) | (can_grow ? grow : 0));
}

rect band_around(const rect& r, control_side side)
{
    const double edges[] = { r.x1, r.x2, r.y1, r.y2 };
    const double from = edges[int(side)] - band_half_width, to = edges[int(side)] + band_half_width;
    return is_horizontal(side) ? rect{ from, 0, to, r.height() } : rect{ 0, from, r.width(), to };
}

} // namespace

drag_resizer::drag_resizer(const px_mouse_button_event_t* press, double* size, control* c, bool horizontal,
                           double minimum, double maximum, double direction, double snap)
    : size(size), laid_out(c), start_window(c->get_window()), horizontal(horizontal), minimum(minimum),
      maximum(maximum), direction(direction), snap(minimum < snap && snap < maximum ? snap : 0),
      start_size(*size), start_point{ press->x, press->y }, cursor(resize_cursor(horizontal, true, true))
{
    if (press->action != px_button_action_t::double_click)
        return;
    set_size(this->snap != 0 ? this->snap : minimum);
    finished = true;
}

drag_result drag_resizer::handle_event(const px_event_t* event)
{
    if (finished || laid_out->get_window() != start_window || is_escape_press(event) || is_release(event))
        return drag_result::finished;
    if (event->type != px_event_type::mouse_motion)
        return drag_result::ignored;

    const px_mouse_motion_event_t& motion = event->mouse_motion;
    const double moved = horizontal ? motion.x - start_point.x : motion.y - start_point.y;
    set_size(snapped(start_size + moved * direction, length({ motion.velocity_x, motion.velocity_y })));
    const bool can_shrink = *size > minimum;
    cursor = resize_cursor(horizontal, can_shrink, !can_shrink || *size < maximum);
    return drag_result::handled;
}

double drag_resizer::snapped(double proposed, double speed) const
{
    const double distance = std::abs(proposed - snap);
    const bool sticks =
        *size == snap ? distance <= unsnap_distance : speed < max_snap_speed && distance <= snap_distance;
    return snap != 0 && sticks ? snap : proposed;
}

// In a very small parent the maximum lies below the minimum, which then holds.
void drag_resizer::set_size(double wanted)
{
    const double limited = std::max(minimum, std::min(wanted, maximum));
    *size = std::abs(direction) == 1 ? std::floor(limited) : limited;
    laid_out->mark_layout_dirty();
}

void calculate_tracking_rect(control* c, const double* size, double minimum, control_side side, int id,
                             std::vector<tracking_rect>* rects)
{
    const double maximum = maximum_size(c, side);
    if (*size<minimum&& * size> maximum)
        return;
    const px_cursor_t cursor = resize_cursor(is_horizontal(side), *size > minimum, *size < maximum);
    rects->push_back({ band_around(c->bounds(), side), cursor, c->parent(), id });
}

SP<drag_handler> create_drag_resizer(control* c, double* size, double minimum, double snap, control_side side,
                                     const px_mouse_button_event_t* press)
{
    const double direction = side == control_side::right || side == control_side::bottom ? -1 : 1;
    return new drag_resizer(press, size, c->parent(), is_horizontal(side), minimum, maximum_size(c, side), direction,
                            snap);
}
