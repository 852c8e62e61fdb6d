#include "application/pane/grid_layout.h"
#include "application/sheet/file_types.h"
#include "application/window/edit_window.h"
#include "application/window/panel_host.h"
#include "application/window/window_commands.h"
#include "application/window/window_display.h"
#include "application/window/window_variables.h"
#include "base/file.h"
#include "px/system_services.h"
#include "px/window.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"

namespace
{

// The shapes that most commands have.

template <auto operation>
void call(edit_window& w, const value&)
{
    (w.*operation)();
}

template <auto operation>
void call_with_group(edit_window& w, const value& args)
{
    if (int group; get_child(args, "group", &group))
        (w.*operation)(group);
}

template <auto operation>
void call_with_tab(edit_window& w, const value& args)
{
    if (int group, index; get_child(args, "group", &group) && get_child(args, "index", &index))
        (w.*operation)(group, index);
}

// Without arguments: the one on display.
template <auto operation>
void call_with_tab_or_selected(edit_window& w, const value& args)
{
    int group, index;
    if (!args.is_null())
        call_with_tab<operation>(w, args);
    else if (w.get_sheet_index(w.get_selected_sheet(false), &group, &index))
        (w.*operation)(group, index);
}

template <bool window_settings::*part>
bool is_shown(edit_window& w, const value&)
{
    return w.display().current_settings().*part;
}

template <bool window_settings::*part>
void toggle(edit_window& w, const value& args)
{
    w.display().show(part, !is_shown<part>(w, args));
}

template <bool window_settings::*part>
constexpr window_command::row toggle_row(const char* name, window_command::row::question is_enabled = nullptr)
{
    return { .name = name, .run = toggle<part>, .is_enabled = is_enabled, .is_checked = is_shown<part> };
}

// Files and tabs.

// Empty when it is missing, or names only variables that are.
std::string path_argument(edit_window& w, const value& args, const char* key)
{
    const_substring path;
    return get_child(args, key, &path) ? expand_variables(w, path) : "";
}

void prompt_open_file(edit_window& w, const value&)
{
    for (const std::string& path : ask_for_files(w.get_px_window()))
        w.open_file(path, FileEncoding::Undefined, -1, 0);
}

void open_file(edit_window& w, const value& args)
{
    if (const std::string path = path_argument(w, args, "file"); !path.empty())
        w.open_file(path, FileEncoding::Undefined, -1, 0);
}

bool names_dir(edit_window& w, const value& args)
{
    return !path_argument(w, args, "dir").empty();
}

void open_dir(edit_window& w, const value& args)
{
    // The desktop would start a program for a file.
    const std::string path = path_argument(w, args, "dir");
    if (directory_exists(path.c_str()))
        px_open_dir(path.c_str(), nullptr);
    else if (!path.empty())
        reportError("Unable to open " + path + ": It is not a folder");
}

void show_tab_menu(edit_window& w, const value&)
{
    int group, index;
    if (!w.get_sheet_index(w.get_selected_sheet(false), &group, &index))
        return;
    const rect tab = w.sheets().get_group_tabset(group)->get_tab(index)->clipped_window_space_bounds();
    w.sheets().handler->on_tab_menu({ tab.x1, tab.y2 }, group, index);
}

void close_by_indices(edit_window& w, const value& args)
{
    if (std::vector<std::pair<int, int>> tabs; get_child(args, "indices", &tabs))
        w.close_by_indices(tabs);
}

void select_by_index(edit_window& w, const value& args)
{
    if (int index; get_child(args, "index", &index))
        w.select_by_index(index);
}

// Groups and panels.

void set_layout(edit_window& w, const value& args)
{
    if (grid_layout layout; args.is_map() && layout.read_from_value(args.as_map()))
        w.set_layout(layout);
}

dialog_panel_control* named_panel(edit_window& w, const value& args)
{
    const_substring name;
    return get_child(args, "panel", &name) ? w.lookup_panel(name) : nullptr;
}

void show_panel(edit_window& w, const value& args)
{
    w.show_panel(named_panel(w, args), args);
}

const char* describe_show_panel(edit_window& w, const value& args, string_buffer*)
{
    dialog_panel_control* panel = named_panel(w, args);
    return w.panels().would_hide(panel, args) && !panel->will_handle_show_again(args) ? "Hide Panel" : nullptr;
}

void hide_panel(edit_window& w, const value& args)
{
    bool cancel = false;
    get_child(args, "cancel", &cancel);
    w.hide_panel(cancel);
}

// The whole window.

bool can_toggle_side_bar(edit_window& w, const value&)
{
    return w.display().can_toggle_side_bar();
}

bool is_full_screen(edit_window& w, const value&)
{
    return w.get_px_window() && px_get_full_screen(w.get_px_window());
}

void set_full_screen(edit_window& w, bool on)
{
    if (w.get_px_window())
        px_set_full_screen(w.get_px_window(), on);
}

void toggle_full_screen(edit_window& w, const value& args)
{
    const bool on = !is_full_screen(w, args);
    if (!on)
        w.display().set_distraction_free_mode(false);
    set_full_screen(w, on);
}

bool is_distraction_free(edit_window& w, const value&)
{
    return w.display().is_distraction_free_mode();
}

void toggle_distraction_free(edit_window& w, const value& args)
{
    const bool on = !is_distraction_free(w, args);
    w.display().set_distraction_free_mode(on);
    set_full_screen(w, on);
}

constexpr window_command::row table[] = {
    { "new_file", [](edit_window& w, const value&) { w.new_file(""); } },
    { "prompt_open_file", prompt_open_file },
    { "open_file", open_file },
    { "open_dir", open_dir, names_dir },
    { "save_all", call<&edit_window::save_all> },
    { "clone_file", call<&edit_window::clone_file> },
    { "close_file", call<&edit_window::close_file> },
    { "close", call<&edit_window::close> },
    { "close_all", call<&edit_window::close_all> },
    { "close_by_index", call_with_tab<&edit_window::close_by_index> },
    { "close_others_by_index", call_with_tab_or_selected<&edit_window::close_others_by_index> },
    { "close_to_right_by_index", call_with_tab_or_selected<&edit_window::close_to_right_by_index> },
    { "close_by_indices", close_by_indices },
    { "select_by_index", select_by_index },
    { "show_tab_menu", show_tab_menu },
    { "close_window", call<&edit_window::close_window> },

    { "set_layout", set_layout },
    { "focus_group", call_with_group<&edit_window::focus_group> },
    { "move_to_group", call_with_group<&edit_window::move_sheet_to_group> },
    { .name = "show_panel", .run = show_panel, .description = describe_show_panel },
    { "hide_panel", hide_panel },

    toggle_row<&window_settings::side_bar_visible>("toggle_side_bar", can_toggle_side_bar),
    toggle_row<&window_settings::show_open_files>("toggle_open_files"),
    toggle_row<&window_settings::status_bar_visible>("toggle_status_bar"),
    toggle_row<&window_settings::menu_visible>("toggle_menu"),
    toggle_row<&window_settings::show_tabs>("toggle_tabs"),
    toggle_row<&window_settings::show_minimap>("toggle_minimap"),
    { "focus_side_bar", [](edit_window& w, const value&) { w.display().focus_side_bar(); } },
    { .name = "full_screen", .run = toggle_full_screen, .is_checked = is_full_screen },
    { .name = "distraction_free", .run = toggle_distraction_free, .is_checked = is_distraction_free },
    { "toggle_record_screen", [](edit_window&, const value&) { g_record_screen = !g_record_screen; } },
};

} // namespace

const window_command_table core_window_commands = table;
