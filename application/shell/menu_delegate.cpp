#include "application/shell/menu_delegate.h"

#include "application/shell/window_list.h"
#include "ui/control/find_commands.h"
#include "ui/input/input_automata.h"
#include "ui/settings/value_conversion.h"
#include "ui/window/bound_command.h"

namespace
{

control* root_of(px_window_t* native)
{
    const auto* top_level = static_cast<window*>(px_get_window_event_handler(native));
    return top_level ? top_level->get_root_control() : nullptr;
}

command* first_enabled(const std::vector<command*>& candidates, const value& args)
{
    const auto found = std::ranges::find_if(candidates, [&](command* each) { return each->is_enabled(args); });
    return found != candidates.end() ? *found : nullptr;
}

// What a command does first: "redo" for "redo_or_repeat", and "record_macro" for "toggle_record_macro". Their own
// captions also name only what they would do.
const_substring first_effect(const_substring name)
{
    constexpr std::string_view toggle = "toggle_";
    std::string_view effect = name.view().substr(0, name.view().find("_or_"));
    if (effect.starts_with(toggle))
        effect.remove_prefix(toggle.size());
    return effect;
}

// An item with an index stands for an entry of a list, and without its command there is no list.
void show_as_unknown(const_substring name, const value& args, menu_state_t* state, string_buffer* caption)
{
    double index = 0;
    state->enabled = false;
    state->visible = !get_child(args, "index", &index);
    if (!*state->caption)
        state->caption = format_command_name(first_effect(name), caption);
}

} // namespace

std::vector<command*> corvane_menu_delegate::find_commands(const_substring name, px_window_t* native) const
{
    std::vector<command*> found = find_commands_using_input_focus(name, root_of(native));
    if (command* of_application = windows->find_command(name))
        found.push_back(of_application);
    return found;
}

void corvane_menu_delegate::run(const char* command_string, px_window_t* native)
{
    const_substring name;
    value args;
    if (!parse_bound_command(command_string, &name, &args))
        return;

    // Controls own their commands, and a command may close its control.
    std::vector<SP<control>> owners;
    if (control* root = root_of(native))
        root->add_to_focus_chain(&owners);
    if (command* chosen = first_enabled(find_commands(name, native), args))
        chosen->run(args);
}

void corvane_menu_delegate::update(const char* command_string, px_window_t* native, menu_state_t* state,
                                   string_buffer* caption)
{
    const_substring name;
    value args;
    if (!parse_command(command_string, &name, &args))
    {
        log_helper() << "Unable to parse command: " << command_string;
        state->enabled = state->visible = false;
        state->caption = command_string;
        return;
    }

    const std::vector<command*> candidates = find_commands(name, native);
    if (candidates.empty())
        return show_as_unknown(name, args, state, caption);

    command* enabled = first_enabled(candidates, args);
    command* chosen = enabled ? enabled : candidates.front();
    if (!*state->caption)
        state->caption = chosen->description(args, caption);
    state->enabled = enabled != nullptr;
    state->visible = chosen->is_visible(args);
    state->checked = chosen->is_checked(args);

    const binding_map* key_map = key_map_of(native);
    if (const binding* bound = key_map ? key_map->binding_for_command(command_string) : nullptr)
        state->keys = bound->keys;
}

const binding_map* corvane_menu_delegate::key_map_of(px_window_t* native) const
{
    const window* top_level = windows->find_window(native);
    const binding_map* own = top_level ? top_level->get_input_automata()->get_binding_map() : nullptr;
    return own ? own : default_key_map;
}
