#include "zuradev/ui/control/mouse_commands.h"

#include "ui/control/function_command.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/commands/clipboard.h"
#include "zuradev/ui/control/context_menu.h"
#include "zuradev/ui/control/mouse_selection.h"
#include "zuradev/ui/control/text_control.h"

namespace
{

template <class T>
T member_or(const value& map, const std::string& key, T fallback = T())
{
    get_child(map, key, &fallback);
    return fallback;
}

point whole_position(const value& event)
{
    return { double(member_or<int>(event, "x")), double(member_or<int>(event, "y")) };
}

std::optional<selection_unit> unit_named(const std::string& name)
{
    using enum selection_unit;
    static const std::map<std::string, selection_unit> units{
        { "", characters }, { "normal", characters }, { "words", words }, { "lines", lines }, { "columns", columns }
    };
    const auto found = units.find(name);
    return found != units.end() ? std::optional(found->second) : std::nullopt;
}

void drag_select_command(zuradev_text_control& control, const value& args)
{
    const auto event = member_or<value>(args, "event");
    const auto by = unit_named(member_or<std::string>(args, "by"));
    if (event.is_null() || !by)
        return;
    const selection_press press{
        .position = whole_position(event),
        .button = px_button_t(member_or<int>(event, "button")),
        .by = *by,
        .additive = member_or<bool>(args, "additive"),
        .subtractive = member_or<bool>(args, "subtractive"),
        .extend = member_or<bool>(args, "extend") && (by == selection_unit::characters || by == selection_unit::lines),
    };
    if (!press.additive || !press.subtractive)
        drag_select(control, press);
}

void context_menu_command(zuradev_text_control& control, const value& args)
{
    constexpr point nowhere{ -1, -1 };
    const auto event = member_or<value>(args, "event");
    const point position{ member_or(event, "x", nowhere.x), member_or(event, "y", nowhere.y) };
    show_context_menu(control, position == nowhere ? std::nullopt : std::optional(position));
}

// At the pointer, wherever the selection is.
void paste_selection_clipboard_command(zuradev_text_control& control, const value& args)
{
    const point pointer = whole_position(member_or<value>(args, "event"));
    if (control.is_over_gutter(pointer))
        return;

    const SP<zuradev_text_control> keep = &control;
    const int64_t position = control.window_to_position(pointer);
    {
        const ScopedAction action("", control.buffer());
        pasteClipboard(control.view, SelectionSet({ position, position }), px_clipboard_t::selection, false,
                       control.allow_newlines());
    }
    control.acquire_input_focus();
}

} // namespace

void add_mouse_commands(zuradev_text_control& control, command_list* commands)
{
    add_command(commands, "drag_select", std::bind_front(drag_select_command, std::ref(control)));
    add_command(commands, "context_menu", std::bind_front(context_menu_command, std::ref(control)));
    add_command(commands, "paste_selection_clipboard",
                std::bind_front(paste_selection_clipboard_command, std::ref(control)));
}
