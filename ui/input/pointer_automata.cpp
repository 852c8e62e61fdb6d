#include "ui/input/pointer_automata.h"

#include "base/log.h"
#include "base/numeric.h"
#include "ui/model/command.h"

namespace
{

std::optional<pointer_command> make_command_with_arg(const std::string& text, const px_mouse_button_event_t& event)
{
    const_substring name;
    value args;
    if (!parse_command(text, &name, &args))
    {
        log_helper() << "Unable to parse command: " << text;
        return std::nullopt;
    }
    if (args.is_null())
        args = value_map();
    if (!args.is_map())
        return std::nullopt;
    args.as_map()["event"] = value_map{ { "x", event.x }, { "y", event.y }, { "button", int(event.button) } };
    return pointer_command{ make_command_string(name, args) };
}

int click_count_of(px_button_action_t action)
{
    return action == px_button_action_t::double_click || action == px_button_action_t::triple_click ? int(action) : 1;
}

// Leaves the fraction.
int take_whole_steps(float* total)
{
    float whole = 0;
    *total = std::modf(*total, &whole);
    return truncate_to<int>(std::abs(whole));
}

} // namespace

std::optional<pointer_command> pointer_automata::push(const px_event_t* event)
{
    if (map_ && event->type == px_event_type::mouse_button)
        return push_button(event->mouse_button);
    if (map_ && event->type == px_event_type::scroll)
        return push_scroll(event->scroll);
    return std::nullopt;
}

std::optional<pointer_command> pointer_automata::push_button(const px_mouse_button_event_t& event)
{
    scroll_x = scroll_y = 0;
    const bool is_press = event.action != px_button_action_t::released;
    if (is_press)
    {
        pressed = event.button;
        click_count = click_count_of(event.action);
    }
    else if (event.button == pressed)
        reset();
    else
        return std::nullopt;

    const button_binding* found = map_->match_binding(int(event.button), click_count, event.modifiers);
    if (!found)
        return std::nullopt;
    const std::string& command = is_press ? found->press_command : found->command;
    return command.empty() ? std::nullopt : make_command_with_arg(command, event);
}

std::optional<pointer_command> pointer_automata::push_scroll(const px_scroll_event_t& event)
{
    scroll_x += event.line_dx;
    scroll_y += event.line_dy;
    const bool vertical = std::abs(scroll_y) >= 1;
    const int direction =
        vertical ? (scroll_y < 0 ? scroll_up : scroll_down) : (scroll_x < 0 ? scroll_left : scroll_right);
    const int steps = take_whole_steps(vertical ? &scroll_y : &scroll_x);
    if (steps == 0)
        return std::nullopt;

    // A button that was held for this has served as a modifier, and its release is no click.
    reset();
    const button_binding* found = map_->match_binding(direction, 1, event.modifiers);
    if (!found || found->command.empty())
        return std::nullopt;
    return pointer_command{ found->command, steps };
}
