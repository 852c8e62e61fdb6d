#include "application/window/window_project.h"

#include "application/overlay/show_filter_window.h"
#include "application/project/project_file.h"
#include "application/project/workspace_list.h"
#include "application/window/group_area.h"
#include "application/window/side_bar.h"
#include "application/window/window_builds.h"
#include "application/window/window_display.h"
#include "application/window/window_folders.h"
#include "application/window/window_overlays.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "px/window.h"
#include "ui/model/notifications.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/notification_manager.h"

namespace
{

constexpr size_t arena_block_size = 4096;

class scoped_block
{
public:
    explicit scoped_block(int* counter) : counter(counter) { ++*counter; }
    scoped_block(const scoped_block&) = delete;
    ~scoped_block() { --*counter; }

private:
    int* const counter;
};

void show_status(const char* words, const std::string& path)
{
    NotificationManager::instance()->statusMessage(words + display_path(path));
}

// What the project's relative paths start from.
std::string folder_of(const std::string& file)
{
    return file.rfind('/') == 0 ? "/" : branch_path(file).str();
}

} // namespace

window_project::window_project(edit_window& owner, std::string file) : owner(owner), project_file_name(std::move(file))
{
    subscribe_to_notifications(this, "did_write_file", [this](const value& details) { did_write_file(details); });
}

window_project::~window_project()
{
    unsubscribe_from_notifications(this);
}

// The project file.

void window_project::did_write_file(const value& details)
{
    if (std::string file; get_child(details, "file", &file) && file == project_file_name)
        reload_project();
}

void window_project::reload_project()
{
    if (project_file_name.empty())
        return;
    value data;
    std::string complaint;
    read_failed = !read_project_file(project_file_name, &data, &complaint);
    if (read_failed)
        return reportError(complaint);

    owner.services().windows->workspaces().commit(project_file_name);
    if (data != project_data)
        adopt_data(std::move(data));
}

void window_project::adopt_data(value data)
{
    project_data = std::move(data);
    read_failed = write_pending = false;
    apply_project_data();
    owner.display().maybe_show_side_bar();
}

void window_project::apply_project_data()
{
    const scoped_block block(&project_sync_blocked);
    if (const value* folders = project_data.is_map() ? find_folders(project_data.as_map()) : nullptr)
        owner.folders().read_folders(*folders, folder_of(project_file_name));
    else
        owner.folders().close_folder_list();

    value_map wanted;
    get_child(project_data, "settings", &wanted);
    if (settings& layer = *owner.project_settings(); wanted != layer.values)
    {
        layer.values = std::move(wanted);
        layer.notify_change();
    }
}

value_map window_project::data_with_folders(const std::string& file) const
{
    value_map data;
    project_data.copy_to(&data);
    data.erase("folders");
    if (const folder_list* folders = owner.folders().list())
        folders->write_to_value(&data["folders"], folder_of(file));
    else if (data.contains("project"))
        data["folders"] = value_array(); // or the folders under the older name would come back
    return data;
}

void window_project::sync_project()
{
    if (project_sync_blocked > 0)
        return;
    if (value data = data_with_folders(project_file_name); data != project_data)
    {
        project_data = std::move(data);
        write_pending = !project_file_name.empty();
        owner.services().windows->auto_save_required();
    }

    if (std::string complaint; write_pending && !read_failed)
    {
        write_pending = !write_project_folders(project_file_name, project_data.as_map(), &complaint);
        if (write_pending)
            reportError(complaint);
    }
    owner.update_title();
}

// The workspace.

bool window_project::write_workspace(edit_window::session_data what)
{
    if (project_file_name.empty())
        return false;
    const SP<control> keep = &owner;
    value_map session;
    owner.write_session(&session, what);
    return owner.services().windows->workspaces().write_workspace(std::string(project_file_name), std::move(session));
}

void window_project::save_workspace_as()
{
    const SP<control> keep = &owner;
    std::string path;
    if (!px_show_save_dialog(owner.get_px_window(), { { project_type_name, { project_extension } } },
                             get_virtual_current_directory(), "", project_extension, &path))
        return;
    // Each of the two would overwrite the other's unsaved texts in their one workspace.
    if (other_window_with(path))
        return reportError("Unable to write project " + path + "\n\nIt is open in another window.");

    value_map data = data_with_folders(path);
    if (std::string complaint; !write_project_file(path, data, &complaint))
        return reportError(complaint);

    project_file_name = path;
    project_data = std::move(data);
    read_failed = write_pending = false;
    owner.update_title();
    owner.services().windows->auto_save_required();
    if (write_workspace(edit_window::open_files_and_contents))
        show_status("Saved project ", path);
}

void window_project::switch_workspace(const std::string& name)
{
    if (name == project_file_name)
        return;
    const SP<control> keep = &owner;

    // The main loop runs during each dialog, so the texts are put away only after the last that concerns the new
    // project, and a question about them is followed by another look at the other windows.
    value workspace = value_map(), data;
    if (yield_to_other_window(name) ||
        (!name.empty() && !owner.services().windows->workspaces().read_workspace(name, &workspace, &data)) ||
        !owner.can_close(true, edit_window::open_files_and_contents) || yield_to_other_window(name))
        return;

    {
        const scoped_block block(&project_sync_blocked);
        clear_window();
        project_file_name = name;
        if (workspace.as_map().empty())
            owner.new_transient_file("");
        else
            owner.read_session(workspace.as_map());
        adopt_data(std::move(data));
    }

    if (!name.empty())
    {
        owner.services().windows->workspaces().commit(name);
        show_status("Switched to project: ", name);
    }
    owner.update_title();
    owner.services().windows->auto_save_required_now();
}

edit_window* window_project::other_window_with(const std::string& name) const
{
    edit_window* const found = name.empty() ? nullptr : owner.services().windows->find_window_for_project(name);
    return found != &owner ? found : nullptr;
}

bool window_project::yield_to_other_window(const std::string& name) const
{
    const edit_window* const other = other_window_with(name);
    if (other && other->get_px_window())
        px_bring_to_front(other->get_px_window());
    return other != nullptr;
}

void window_project::clear_window()
{
    owner.get_side_bar().begin_update();
    owner.groups().begin_update();
    owner.sheets().remove_all_sheets();
    owner.groups().end_update();
    owner.folders().close_folder_list();
    owner.get_side_bar().end_update();
    if (owner.builds().is_chosen_from_project())
        owner.builds().set_build_system("");
    owner.set_layout(grid_layout());
}

void window_project::prompt_select_workspace()
{
    const SP<control> keep = &owner;
    auto arena = std::make_unique<memory_arena>(arena_block_size);
    std::vector<std::string> paths;
    std::vector<filter_entry> entries;
    for (const std::string& path : owner.services().windows->workspaces().recent())
    {
        if (other_window_with(path))
            continue;
        paths.push_back(path);
        entries.push_back(make_filter_entry(path, arena.get(), true));
    }

    const int chosen =
        show_filter_window(owner.get_window(), owner.services().loader, nullptr, &owner.overlays().select_project_state,
                           -1, "Switch Project", &entries, std::move(arena));
    if (chosen >= 0 && owner.get_window())
        switch_workspace(paths[size_t(chosen)]);
}
