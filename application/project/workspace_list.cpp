#include "application/project/workspace_list.h"

#include "application/project/damaged_file.h"
#include "application/project/project_file.h"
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

enum class workspace_state
{
    missing,
    passed_over,
    unreadable,
    malformed,
    sound,
};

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
    return !is_closed_to_user(path) &&
           (euidaccess(branch_path(path).str().c_str(), W_OK) == 0 || euidaccess(path.c_str(), W_OK) == 0);
}

// Of any size, since it holds texts. For a damaged one the complaint says what is wrong.
workspace_state load(const std::string& path, value* workspace, std::string* version, std::string* complaint)
{
    if (!file_exists(path.c_str()))
        return workspace_state::missing;
    if (is_closed_to_user(path))
        return workspace_state::passed_over;

    std::string text;
    if (!read_file(path.c_str(), &text, INT64_MAX))
    {
        *complaint = "Unable to read workspace " + path;
        return workspace_state::unreadable;
    }

    *version = workspace_version(text);
    error failure{ .operation = "parse workspace" };
    if (parse_value(text, path, workspace, &failure))
    {
        if (has_known_documents(*workspace))
            return workspace_state::sound;
        failure.message = "Unknown form";
        failure.add_context(path, -1, -1);
    }
    *complaint = failure.format();
    return workspace_state::malformed;
}

// False when the file is still in its place.
bool keep_aside(const std::string& path, const std::string& word, const std::string& complaint)
{
    std::string outcome;
    const bool renamed = set_file_aside(path, word, &outcome);
    show_failure(complaint + "\n\n" + outcome);
    return renamed;
}

// Another editor may have put its own unsaved texts there.
bool may_replace(const std::string& path, const std::string& known_version)
{
    std::string text;
    if (!file_exists(path.c_str()) ||
        (read_file(path.c_str(), &text, INT64_MAX) && workspace_version(text) == known_version))
        return true;
    return keep_aside(path, "changed", "The workspace " + path + " has been changed by another program.");
}

bool store(const std::string& path, const value& workspace, std::string* version, std::string* reason)
{
    string_buffer text;
    write_pretty_value(workspace, &text);
    if (!write_private_file(path.c_str(), text.data(), text.size(), reason))
        return false;
    *version = workspace_version(text);
    return true;
}

bool replace(const std::string& project_path, const std::string& path, const value& workspace, std::string* version,
             std::string* reason)
{
    const std::string former = *version;
    if (!may_replace(path, former) || !store(path, workspace, version, reason))
        return false;
    if (*version != former)
        drop_workspace_copy(project_path, former);
    keep_workspace_copy(project_path, *version, workspace);
    return true;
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

    std::string reason;
    if (!store(workspace_path, *workspace, version, &reason) || !write_project_file(project_path, kept, &reason))
        log_helper() << "Unable to split project " << project_path << ": " << reason;
    *project = std::move(kept);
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

    const std::string path = with_extension(project_path, workspace_extension);
    *workspace = value_map();
    std::string& version = known_workspaces[project_path].version;
    std::vector<std::string> damaged_copies;
    const std::vector<value_map> copies = read_workspace_copies(project_path, &damaged_copies);
    for (const std::string& copy : damaged_copies)
        keep_aside(copy, "damaged", "Unable to read workspace " + copy);
    const bool has_own_elsewhere = !copies.empty() && !has_place_for_workspace(path);
    switch (has_own_elsewhere ? workspace_state::passed_over : load(path, workspace, &version, &complaint))
    {
    case workspace_state::missing:
        if (is_combined(*project))
            split(project_path, path, workspace, project, &version);
        break;
    case workspace_state::unreadable: keep_aside(path, "damaged", complaint); break;
    case workspace_state::malformed: keep_aside(path, "damaged", complaint); return false;
    case workspace_state::passed_over:
    case workspace_state::sound: break;
    }
    part_strange_texts_from_files(project_path, copies, &workspace->as_map());
    add_kept_texts(copies, &workspace->as_map());
    commit(project_path);
    return true;
}

bool workspace_list::write_workspace(const std::string& project_path, const value& workspace)
{
    if (!file_exists(project_path.c_str()))
        return false;
    const std::string path = with_extension(project_path, workspace_extension);
    if (is_elsewhere(project_path))
    {
        show_failure("Unable to write workspace " + path + "\n\n" + elsewhere_reason);
        return false;
    }
    std::string reason = "The file that is there is in its way.";
    const bool is_kept = has_place_for_workspace(path)
                             ? replace(project_path, path, workspace, &known_workspaces[project_path].version, &reason)
                             : keep_only_workspace_copy(project_path, workspace, &reason);
    if (!is_kept)
    {
        show_failure("Unable to write workspace " + path + "\n\n" + reason);
        return false;
    }
    commit(project_path);
    return true;
}

// The copies go once the workspace itself holds their texts.
void workspace_list::did_open(const std::string& project_path, const value& workspace)
{
    commit(project_path);
    const std::string path = with_extension(project_path, workspace_extension);
    if (!has_workspace_copies(project_path) || !has_place_for_workspace(path))
        return;
    std::string reason;
    if (store(path, workspace, &known_workspaces[project_path].version, &reason))
        drop_workspace_copies(project_path);
    else
        log_helper() << "Unable to write workspace " << path << ": " << reason;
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
