#include "application/window/window_project.h"

#include "application/overlay/show_filter_window.h"
#include "application/pane/group_area.h"
#include "application/project/project_file.h"
#include "application/project/workspace_list.h"
#include "application/window/side_bar.h"
#include "application/window/window_builds.h"
#include "application/window/window_display.h"
#include "application/window/window_folders.h"
#include "application/window/window_overlays.h"
#include "base/file.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "px/window.h"
#include "ui/model/notifications.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/files/package_files.h"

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

// Its size and its time; the size is -1 when there is no file.
std::pair<int64_t, int64_t> version_of(const std::string& file)
{
    file_info info;
    stat_file(file.c_str(), &info);
    return { info.size, info.mtime };
}

// A project may be a stranger's. It does not say where the user's own texts are saved, and paints them in an installed
// colour scheme.
value_map usable_settings(const value& project)
{
    value_map usable;
    std::wstring scheme;
    get_child(project, "settings", &usable);
    get_child(usable, "color_scheme", &scheme);
    usable.erase("default_dir");
    if (std::ranges::count(findPackageFiles(L"*.tmTheme"), scheme) == 0)
        usable.erase("color_scheme");
    return usable;
}

} // namespace

window_project::window_project(edit_window& owner, std::string file) : owner(owner)
{
    set_file(file);
    subscribe_to_notifications(this, "did_write_file", [this](const value& details) { did_write_file(details); });
}

window_project::~window_project()
{
    unsubscribe_from_notifications(this);
}

// The project file.

void window_project::set_file(const std::string& name)
{
    project_file_name = name;
    watch.reset();
    if (name.empty())
        return;
    const auto on_change = [](const char*, bool, void* self) {
        static_cast<window_project*>(self)->folder_of_file_changed();
    };
    watch.reset(px_watch_dir(folder_of(name).c_str(), on_change, this));
}

void window_project::did_write_file(const value& details)
{
    if (std::string file; get_child(details, "file", &file) && file == project_file_name)
        reload_project();
}

// An empty file is one that another program has only begun to write.
void window_project::folder_of_file_changed()
{
    if (const auto version = version_of(project_file_name); version.first > 0 && version != known_version)
        reload_project();
}

void window_project::reload_project()
{
    if (project_file_name.empty())
        return;
    known_version = version_of(project_file_name);
    value current;
    if (std::string complaint; !read_project_file(project_file_name, &current, &complaint))
        return reportError(complaint);
    if (stored_data.is_null())
        owner.services().windows->workspaces().commit(project_file_name);

    value merged = with_changed_folders(current, stored_data, project_data);
    stored_data = std::move(current);
    if (merged != project_data)
    {
        project_data = std::move(merged);
        apply_project_data();
    }
    if (project_data != stored_data)
        write_file();
}

void window_project::write_file()
{
    if (owner.services().windows->workspaces().is_elsewhere(project_file_name))
        return reportError("Unable to write project " + project_file_name + "\n\n" + elsewhere_reason);
    if (std::string complaint; !write_project_file(project_file_name, project_data.as_map(), &complaint))
        return reportError(complaint);
    stored_data = project_data;
    known_version = version_of(project_file_name);
}

void window_project::apply_project_data()
{
    const scoped_block block(&project_sync_blocked);
    if (const value* folders = project_data.is_map() ? find_folders(project_data.as_map()) : nullptr)
        owner.folders().read_folders(*folders, folder_of(project_file_name));
    else
        owner.folders().close_folder_list();

    value_map wanted = usable_settings(project_data);
    if (settings& layer = *owner.project_settings(); wanted != layer.values)
    {
        layer.values = std::move(wanted);
        layer.notify_change();
    }
    owner.display().maybe_show_side_bar();
}

value_map window_project::data_with_folders(const std::string& file) const
{
    value_map present, data;
    if (const folder_list* folders = owner.folders().list())
        folders->write_to_value(&present["folders"], folder_of(file));
    with_changed_folders(project_data, project_data, present).copy_to(&data);
    return data;
}

void window_project::sync_project()
{
    if (project_sync_blocked > 0)
        return;
    if (value data = data_with_folders(project_file_name); data != project_data)
    {
        project_data = std::move(data);
        owner.services().windows->auto_save_required();
    }
    // One that is missing may come back.
    if (project_data != stored_data && version_of(project_file_name).first > 0)
        reload_project();
    owner.update_title();
}

void window_project::write_session(value_map* out) const
{
    if (!project_file_name.empty() && project_data != stored_data)
        out->insert_or_assign("unwritten_project", value_map{ { "stored", stored_data }, { "present", project_data } });
}

void window_project::read_session(const value_map& in)
{
    const value* unwritten = nullptr;
    if (!get_child(in, "unwritten_project", &unwritten) || !get_child(*unwritten, "present", &project_data))
        return;
    get_child(*unwritten, "stored", &stored_data);
    apply_project_data();
    reload_project();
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

    // What is in the workspace of a project that this one replaces is not known here.
    workspace_list& workspaces = owner.services().windows->workspaces();
    const bool is_same = workspaces.leads_to(path, project_file_name);
    workspaces.set_known(path, is_same ? workspaces.known(project_file_name) : known_workspace());
    workspaces.adopt_folder(path);
    set_file(path);
    stored_data = project_data = std::move(data);
    known_version = version_of(path);
    owner.update_title();
    owner.services().windows->auto_save_required();
    if (write_workspace(edit_window::open_files_and_contents))
        show_status("Saved project ", path);
}

void window_project::switch_workspace(const std::string& name)
{
    if (owner.services().windows->workspaces().leads_to(name, project_file_name))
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
    }
    set_file(name);
    stored_data = project_data = std::move(data);
    apply_project_data();
    if (workspace.as_map().empty())
        owner.new_transient_file("");
    else
        owner.read_session(workspace.as_map());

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
    // What has been chosen for a project may be its writer's, and run anything.
    if (!project_file_name.empty())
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
