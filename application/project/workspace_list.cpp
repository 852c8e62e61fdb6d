#include "application/project/workspace_list.h"

#include "application/project/damaged_file.h"
#include "application/project/project_file.h"
#include "application/project/strange_workspace.h"
#include "application/project/workspace_copies.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "base/private_file.h"
#include "px/dialogs.h"
#include "ui/settings/error.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <unistd.h>

namespace
{

void show_failure(const std::string& text)
{
    log_helper() << text;
    px_show_error(nullptr, text.c_str());
}

// Only its owner can read a workspace, and several users may share a project.
bool is_closed_to_user(const std::string& path)
{
    return euidaccess(path.c_str(), R_OK) != 0 && errno == EACCES;
}

// Otherwise the user's own is kept in the data folder.
bool has_place_for_workspace(const std::string& path)
{
    return euidaccess(path.c_str(), W_OK) == 0 ||
           (errno == ENOENT && euidaccess(branch_path(path).str().c_str(), W_OK) == 0);
}

// False when the file is still in its place.
bool keep_aside(const std::string& path, const std::string& word, const std::string& complaint)
{
    std::string outcome;
    const bool renamed = set_file_aside(path, word, &outcome);
    show_failure(complaint + "\n\n" + outcome);
    return renamed;
}

// The window stands still until all of them are there.
bool has_too_many_tabs(const value& workspace)
{
    constexpr size_t most = 2000;
    const value_array *parts = nullptr, *groups = nullptr;
    size_t count = get_child(workspace, "buffers", &parts) ? parts->size() : 0;
    if (const value* layout = nullptr; get_child(workspace, "layout", &layout) && get_child(*layout, "cells", &parts))
        count += parts->size();
    if (get_child(workspace, "groups", &groups))
        for (const value& group : *groups)
            if (get_child(group, "sheets", &parts) || get_child(group, "views", &parts))
                count += parts->size();
    return count > most;
}

// One that cannot be read counts as none, and one that makes no sense as a failure.
bool load(const std::string& path, value* workspace, std::string* version)
{
    std::string text;
    if (!read_workspace_file(path, &text))
    {
        keep_aside(path, "damaged", "Unable to read workspace " + path + ": " + system_error_text(errno));
        return true;
    }

    *version = workspace_version(text);
    error failure{ .operation = "parse workspace" };
    if (parse_value(text, path, workspace, &failure))
    {
        if (has_known_documents(*workspace))
            return true;
        failure.message = "Unknown form";
        failure.add_context(path, -1, -1);
    }
    keep_aside(path, "damaged", failure.format());
    return false;
}

// Another program may have put unsaved texts there, which no copy has.
bool may_replace(const std::string& path, const std::string& known_versions)
{
    std::string text;
    if (!file_exists(path.c_str()))
        return true;
    if (read_workspace_file(path, &text))
        if (const std::string version = workspace_version(text);
            known_versions.find(version) != std::string::npos || is_own_workspace(version))
            return true;
    return keep_aside(path, "changed", "The workspace " + path + " has been changed by another program.");
}

std::string folder_id(const std::string& project_path)
{
    file_info folder;
    if (!stat_file(branch_path(project_path).str().c_str(), &folder))
        return "";
    return std::to_string(folder.device) + ':' + std::to_string(folder.inode);
}

// Some project files hold the state of their window too.
bool is_combined(const value& project)
{
    return project.is_map() && std::ranges::any_of(std::array{ "layout", "side_bar_width", "file_history" },
                                                   [&](const char* key) { return project.as_map().contains(key); });
}

// The project file is cut down only once the rest is safe. After a failure the next read tries again.
void split(const std::string& project_path, const std::string& workspace_path, value* workspace, value* project,
           std::string* version)
{
    value_map rest = std::move(project->as_map()), kept;
    if (const value* folders = find_folders(rest))
        kept["folders"] = *folders;
    rest.erase("folders");
    rest.erase("project");
    // These are the user's. The workspace is written anew from the window, which would drop them.
    for (const char* key : { "settings", "build_systems" })
        kept.insert(rest.extract(key));
    *workspace = std::move(rest);

    string_buffer text;
    write_pretty_value(*workspace, &text);
    *version = workspace_version(text);
    std::string reason;
    if (!write_private_file(workspace_path.c_str(), text.data(), text.size(), &reason) ||
        !write_project_file(project_path, kept, &reason))
        log_helper() << "Unable to split project " << project_path << ": " << reason;
    *project = std::move(kept);
}

// The versions are those whose texts the window has, and then the new one.
bool store(const std::string& project_path, const std::string& path, const value& workspace, std::string* versions,
           std::string* reason)
{
    string_buffer text;
    write_pretty_value(workspace, &text);
    // Without its copy, the workspace would count as a stranger's.
    const bool is_stored =
        keep_workspace_copy(project_path, text, reason) &&
        (!has_place_for_workspace(path) ||
         (may_replace(path, *versions) && write_private_file(path.c_str(), text.data(), text.size(), reason)));
    std::string dropped = workspace_version(text);
    if (is_stored)
        std::swap(*versions, dropped);
    drop_workspace_copies(project_path, dropped, *versions);
    return is_stored;
}

} // namespace

bool workspace_list::read_workspace(const std::string& project_path, value* workspace, value* project)
{
    if (!project_path.starts_with('/'))
        return false;

    adopt_folder(project_path);
    std::string complaint;
    if (!read_project_file(project_path, project, &complaint))
    {
        show_failure(complaint);
        return false;
    }

    const workspace_copies copies = read_workspace_copies(project_path);
    for (const std::string& copy : copies.damaged)
        keep_aside(copy, "damaged", "Unable to read workspace " + copy);

    const std::string path = with_extension(project_path, workspace_extension);
    const bool has_place = has_place_for_workspace(path);
    const bool is_passed_over = !has_place && (!copies.versions.empty() || is_closed_to_user(path));
    std::string version;
    *workspace = value_map();
    if (!is_passed_over && file_exists(path.c_str()) && !load(path, workspace, &version))
        return false;
    if (!is_passed_over && !file_exists(path.c_str()) && is_combined(*project))
        split(project_path, path, workspace, project, &version);

    if (!is_own_workspace(version))
    {
        if (has_too_many_tabs(*workspace))
        {
            keep_aside(path, "damaged", "Unable to read workspace " + path + ": Too many tabs");
            return false;
        }
        *workspace = list_of_tabs(*workspace, project_path, copies.texts);
    }
    // Whoever deletes a workspace starts afresh, but is to lose no text.
    if (workspace->as_map().empty() && (!has_place || !copies.texts.empty()))
        *workspace = copies.newest;
    add_missing_texts(copies.texts, &workspace->as_map());
    known_workspaces[project_path].versions = version + copies.versions;
    commit(project_path);
    return true;
}

bool workspace_list::write_workspace(const std::string& project_path, const value& workspace)
{
    if (!file_exists(project_path.c_str()))
        return false;
    const std::string path = with_extension(project_path, workspace_extension);
    const bool has_moved = is_elsewhere(project_path);
    std::string reason = has_moved ? elsewhere_reason : "The file that is there is in its way.";
    if (has_moved || !store(project_path, path, workspace, &known_workspaces[project_path].versions, &reason))
    {
        show_failure("Unable to write workspace " + path + "\n\n" + reason);
        return false;
    }
    commit(project_path);
    return true;
}

known_workspace workspace_list::known(const std::string& project_path) const
{
    const auto found = known_workspaces.find(project_path);
    return found != known_workspaces.end() ? found->second : known_workspace();
}

void workspace_list::set_known(const std::string& project_path, const known_workspace& state)
{
    known_workspaces[project_path] = state;
}

void workspace_list::adopt_folder(const std::string& project_path)
{
    known_workspace& state = known_workspaces[project_path];
    state.folder = project_folder(project_path);
    state.folder_id = folder_id(project_path);
}

bool workspace_list::leads_to(const std::string& path, const std::string& open_project) const
{
    return path == open_project ||
           (leaf_name(path) == leaf_name(open_project) && project_folder(path) == known(open_project).folder);
}

bool workspace_list::is_elsewhere(const std::string& project_path) const
{
    const known_workspace state = known(project_path);
    return !state.folder.empty() && state.folder != project_folder(project_path) &&
           state.folder_id != folder_id(project_path);
}

void workspace_list::clear_history(const std::string& keep)
{
    history.clear();
    if (!keep.empty())
        commit(keep);
}

value to_value(const workspace_list& list)
{
    return value_map{ { "recent_workspaces", to_value(list.recent()) } };
}

bool from_value(const value& v, workspace_list* out)
{
    get_child(v, "recent_workspaces", &out->history);
    return v.is_map();
}
