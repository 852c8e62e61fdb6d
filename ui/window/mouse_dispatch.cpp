#include "ui/window/mouse_dispatch.h"

#include "ui/control/routing.h"
#include "ui/window/bound_command.h"

namespace
{

bool concerns_drags(px_event_type type)
{
    using enum px_event_type;
    return type == key || type == character || type == mouse_button || type == mouse_motion || type == mouse_left;
}

} // namespace

void mouse_dispatch::begin_drag(SP<drag_handler> handler)
{
    const SP<drag_handler> replaced = std::exchange(drag_, handler);
    if (replaced || !owner.px_window())
        return;
    px_set_cursor(owner.px_window(), handler->calculate_cursor());
    px_capture_mouse(owner.px_window());
}

void mouse_dispatch::end_drag()
{
    if (!drag_)
        return;
    px_release_mouse();
    // The handler goes here, and its destructor may change the tree or begin another drag.
    drag_.reset();
    if (drag_ || !owner.px_window())
        return;
    areas.invalidate();
    areas.update_if_dirty();
    if (owner.px_window())
        px_reset_cursor(owner.px_window());
}

bool mouse_dispatch::offer_to_drag(const px_event_t& event)
{
    if (drag_ && event.type == px_event_type::drag_cancelled)
    {
        end_drag();
        return true;
    }
    if (!drag_ || !concerns_drags(event.type))
        return false;

    SP<drag_handler> handler = drag_;
    const drag_result result = handler->handle_event(&event);
    const bool still_dragging = drag_ == handler;
    handler.reset();
    if (!ends_drag(result))
    {
        if (drag_ && owner.px_window())
            px_set_cursor(owner.px_window(), drag_->calculate_cursor());
        return true;
    }

    if (still_dragging)
        end_drag();
    // An event that passes through reaches the bindings in the usual way, and must not reach them twice.
    if (result == drag_result::pass_through)
        return false;
    if (event.type == px_event_type::mouse_button)
        run_bound_command(event, { event.mouse_button.x, event.mouse_button.y });
    return true;
}

bool mouse_dispatch::handle_button(const px_event_t& event)
{
    const px_mouse_button_event_t& click = event.mouse_button;
    owner.clear_input_state();
    hide_tool_tip();

    const bool is_left_press = click.button == px_button_t::left && click.action != px_button_action_t::released;
    if (const SP<drag_handler> handler = is_left_press ? areas.drag_for(click) : nullptr)
        owner.begin_drag(handler);
    else if (!route_message_using_position(event_message{ &event }, owner.get_root_control(), { click.x, click.y }))
        return run_bound_command(event, { click.x, click.y });
    automata.reset();
    return true;
}

bool mouse_dispatch::handle_scroll(const px_event_t& event)
{
    const point position{ event.scroll.x, event.scroll.y };
    return route_message_using_position(event_message{ &event }, owner.get_root_control(), position) ||
           run_bound_command(event, position);
}

void mouse_dispatch::handle_motion(const px_event_t& event)
{
    areas.update_if_dirty();
    tips.mouse_moved({ event.mouse_motion.x, event.mouse_motion.y });
    hover.mouse_moved(owner.get_root_control(), event);
}

void mouse_dispatch::handle_leave()
{
    hide_tool_tip();
    hover.mouse_left();
}

px_cursor_t mouse_dispatch::calculate_cursor(point position)
{
    if (drag_)
        return drag_->calculate_cursor();
    calculate_cursor_message query{ position };
    route_message_using_position(query, owner.get_root_control(), position);
    return query.cursor;
}

bool mouse_dispatch::run_bound_command(const px_event_t& event, point position)
{
    const std::optional<pointer_command> bound = automata.push(&event);
    for (int i = 0; bound && i < bound->count; i++)
    {
        const_substring name;
        value args;
        if (!parse_bound_command(bound->command, &name, &args))
            return false;
        route_message_using_position(run_command_message{ name, args }, owner.get_root_control(), position);
    }
    return bound.has_value();
}
