#include "application/window/window_overlays.h"

#include "application/overlay/command_palette_overlay.h"
#include "application/overlay/goto_anything_overlay.h"
#include "application/overlay/quick_panel_overlay.h"
#include "application/sheet/text_sheet.h"
#include "application/window/edit_window.h"
#include "application/window/goto_files.h"
#include "application/window/select_file.h"
#include "application/window/window_builds.h"
#include "application/window/window_commands.h"
#include "application/window/window_find.h"
#include "application/window/window_folders.h"
#include "ui/model/history_list.h"
#include "ui/settings/value_conversion.h"

namespace
{

void show_overlay(edit_window& w, const value& args)
{
    std::string name;
    get_child(args, "overlay", &name);
    // Its rows come from a plugin.
    if (name != quick_panel_overlay::name)
        w.show_overlay(w.lookup_overlay(name), args);
}

void prompt_select_file(edit_window& w, const value&)
{
    w.overlays().prompt_select_file();
}

bool has_file_to_select(edit_window& w, const value&)
{
    return !w.get_sheets().empty() || !w.folders().empty() || !w.file_history().empty();
}

constexpr window_command::row table[] = {
    { "show_overlay", show_overlay },
    { "prompt_select_file", prompt_select_file, has_file_to_select },
};

} // namespace

const window_command_table overlay_window_commands = table;

SP<overlay_control> window_overlays::create_overlay(const_substring name, int group)
{
    settings_loader* const loader = owner.services().loader;
    if (name == goto_anything_overlay::name)
        return new goto_anything_overlay(this, &owner.sheets(), group, &select_file_state, loader);
    if (name == command_palette_overlay::name)
        return new command_palette_overlay(&owner.builds(), &owner.sheets(), &command_palette_state, loader);
    if (name == quick_panel_overlay::name)
        return new quick_panel_overlay;
    return nullptr;
}

void window_overlays::prompt_select_file()
{
    std::vector<const catalogue::file*> folder_files;
    if (const folder_list* list = owner.folders().list())
        list->scan_all_ignore_binary(&folder_files);
    run_select_file(owner, folder_files, &select_file_state);
}

void window_overlays::write_session(value_map* out) const
{
    set_child(*out, "select_file", select_file_state);
    set_child(*out, "select_project", select_project_state);
    set_child(*out, "command_palette", command_palette_state);
}

void window_overlays::read_session(const value_map& in)
{
    if (!get_child(in, "select_file", &select_file_state))
        get_child(in, "select_in_project", &select_file_state);
    get_child(in, "select_project", &select_project_state);
    get_child(in, "command_palette", &command_palette_state);
}

void window_overlays::extract_files(std::vector<file_entry>* out, memory_arena* arena)
{
    folder_files folders;
    if (const folder_list* list = owner.folders().list())
    {
        list->scan_all_ignore_binary(&folders.files);
        folders.several_folders = list->size() > 1;
    }
    list_goto_files(owner.sheets().get_sheets_in_group_by_mru(owner.selected_group()), folders, out, arena);
}

void window_overlays::begin_select()
{
    owner.sheets().freeze_stack(true);
}

void window_overlays::end_select()
{
    owner.sheets().freeze_stack(false);
}

void window_overlays::select_file(sheet* open_sheet)
{
    owner.select_sheet(open_sheet);
}

void window_overlays::select_file(const_substring path, bool preview)
{
    owner.open_file(path, FileEncoding::Undefined, -1, preview ? FORCE_GROUP | TRANSIENT : FORCE_GROUP);
}

void window_overlays::set_find_pattern(const std::string& pattern)
{
    owner.finder().set_find_pattern(pattern);
}
