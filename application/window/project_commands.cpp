#include "application/project/workspace_list.h"
#include "application/window/edit_window.h"
#include "application/window/window_commands.h"
#include "application/window/window_folders.h"
#include "application/window/window_project.h"
#include "ui/settings/value_conversion.h"

namespace
{

template <auto operation>
void on_folders(edit_window& w, const value&)
{
    (w.folders().*operation)();
}

template <auto operation>
void on_project(edit_window& w, const value&)
{
    (w.project().*operation)();
}

bool has_folder_list(edit_window& w, const value&)
{
    return w.folders().list() != nullptr;
}

bool has_project(edit_window& w, const value&)
{
    return !w.project_file_name().empty();
}

// One that no other window has open.
bool has_project_to_select(edit_window& w, const value&)
{
    window_owner& windows = *w.services().windows;
    return std::ranges::any_of(windows.workspaces().recent(), [&](const std::string& path) {
        const edit_window* const showing = windows.find_window_for_project(path);
        return !showing || showing == &w;
    });
}

void remove_folder(edit_window& w, const value& args)
{
    if (std::vector<std::string> paths; get_child(args, "dirs", &paths))
        w.folders().remove_folders(paths);
}

void reveal_in_side_bar(edit_window& w, const value&)
{
    if (const sheet* shown = w.get_selected_sheet(true))
        w.folders().reveal_in_side_bar(shown->get_file_path());
}

constexpr window_command::row table[] = {
    { "prompt_add_folder", on_folders<&window_folders::prompt_add_folder> },
    { "remove_folder", remove_folder, has_folder_list },
    { "close_folder_list", on_folders<&window_folders::close_folder_list>, has_folder_list },
    { "refresh_folder_list", on_folders<&window_folders::refresh_folders>, has_folder_list },
    { "reveal_in_side_bar", reveal_in_side_bar, has_folder_list },

    { "save_project_as", on_project<&window_project::save_workspace_as> },
    { "close_project", on_project<&window_project::close_workspace>, has_project },
    { "prompt_select_project", on_project<&window_project::prompt_select_workspace>, has_project_to_select },
};

} // namespace

const window_command_table project_window_commands = table;
