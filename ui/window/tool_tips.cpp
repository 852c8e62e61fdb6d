#include "ui/window/tool_tips.h"

#include "base/clock.h"
#include "ui/control/coordinates.h"
#include "ui/control/routing.h"
#include "ui/window/nearest_screen.h"
#include "ui/window/window_timer.h"

namespace
{

constexpr int rest_ms = 650;
// A little less, so that the timer of the last change is never too early, while those of earlier ones are.
constexpr double min_rest_ms = 0.95 * rest_ms;

constexpr double gap_below_source = 1;
constexpr uint32_t tip_window_flags =
    px_window_secondary | px_window_popup | px_window_borderless | px_window_no_mouse_motion;

point window_size_for(point content)
{
    return { std::max(1.0, std::ceil(content.x)), std::max(1.0, std::ceil(content.y)) };
}

} // namespace

point place_tool_tip(rect source, point size, const std::vector<px_screen_t>& screens)
{
    point place{ source.x1, source.y2 + gap_below_source };
    if (screens.empty())
        return place;
    const rect screen = nearest_rect_to_point(screens, { (source.x1 + source.x2) / 2, (source.y1 + source.y2) / 2 });
    if (place.y > screen.y2 - size.y)
        place.y = source.y1 - size.y;
    return { std::max(screen.x1, std::min(place.x, screen.x2 - size.x)), std::max(screen.y1, place.y) };
}

void tool_tips::mouse_moved(point position)
{
    const SP<control> source = find_source(position);
    if (source == tool_tip_source)
        return;
    tool_tip_source = source;
    tool_tip_source_time = time_now_milliseconds();
    tool_tip_position = position;

    if (source && tool_tip_mode)
        show_tool_tip_window();
    else if (source)
        set_window_timeout(
            owner, [this] { maybe_enter_tool_tip_mode(); }, rest_ms);
    else if (tool_tip_mode)
    {
        hide_tool_tip_window();
        set_window_timeout(
            owner, [this] { maybe_exit_tool_tip_mode(); }, rest_ms);
    }
}

void tool_tips::layout_updated()
{
    if (tool_tip_window && find_source(tool_tip_position) != tool_tip_source)
        exit_tool_tip_mode();
}

void tool_tips::exit_tool_tip_mode()
{
    hide_tool_tip_window();
    tool_tip_mode = false;
    tool_tip_source.reset();
    tool_tip_source_time = time_now_milliseconds();
}

// The tip is not closed, since whoever gives all windows a theme in turn still has it on their list.
void tool_tips::theme_changed()
{
    if (!tool_tip_window)
        return;
    tool_tip_window->set_theme(owner.get_theme());
    fit_tool_tip_window();
}

void tool_tips::maybe_enter_tool_tip_mode()
{
    if (tool_tip_mode || !tool_tip_source || !px_has_input_focus(owner.px_window()) || !has_rested())
        return;
    tool_tip_mode = true;
    show_tool_tip_window();
}

void tool_tips::maybe_exit_tool_tip_mode()
{
    if (tool_tip_mode && !tool_tip_source && has_rested())
        exit_tool_tip_mode();
}

bool tool_tips::has_rested() const
{
    return double(time_now_milliseconds() - tool_tip_source_time) >= min_rest_ms;
}

void tool_tips::show_tool_tip_window()
{
    hide_tool_tip_window();
    const SP<control> source = find_source(tool_tip_position);
    tool_tip_source = source;
    get_tool_tip_message query;
    if (!source || !source->handle_message(query))
        return;
    const SP<control> tip = query.tip;
    if (!owner.px_window())
        return;

    const point size = window_size_for({ tip->bounds().width(), tip->bounds().height() });
    tool_tip_window = window::create(&owner, size.x, size.y, "", tip_window_flags, tip, owner.get_theme());
    if (!tool_tip_window)
        return;
    tool_tip_window->set_handler(this);
    fit_tool_tip_window();
    px_show_window_without_focus(tool_tip_window->px_window());
}

// Only with a theme applied does the tip know its size.
void tool_tips::fit_tool_tip_window()
{
    control* tip = tool_tip_window->get_root_control();
    px_window_t* shown = tool_tip_window->px_window();
    const point size = window_size_for(tip->calculate_size().preferred);
    px_set_window_size(shown, size.x, size.y);
    tip->set_bounds({ 0, 0, size.x, size.y });
    const rect source = to_parent_space(tool_tip_source->window_space_bounds(), px_window_position(owner.px_window()));
    px_set_window_position(shown, place_tool_tip(source, size, px_screen_geometry()), false);
}

SP<control> tool_tips::find_source(point position) const
{
    return route_message_using_position(has_tool_tip_message{}, owner.get_root_control(), position);
}

// At once, since the tip's control may be wanted for the next window.
void tool_tips::hide_tool_tip_window()
{
    if (tool_tip_window)
        px_destroy_window(tool_tip_window->px_window());
}
