#include "application/project/workspace_list.h"

#include "application/project/damaged_file.h"
#include "application/project/project_file.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "ui/settings/error.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

namespace
{

enum class workspace_state
{
    missing,
    unreadable,
    malformed,
    sound,
};

void show_failure(const std::string& text)
{
    log_helper() << text;
    px_show_error(nullptr, text.c_str());
}

// Of any size, since it holds texts. For a damaged one the complaint says what is wrong.
workspace_state load(const std::string& path, value* workspace, std::string* complaint)
{
    if (!file_exists(path.c_str()))
        return workspace_state::missing;

    std::string text;
    if (!read_file(path.c_str(), &text, INT64_MAX))
    {
        *complaint = "Unable to read workspace " + path;
        return workspace_state::unreadable;
    }

    error failure{ .operation = "parse workspace" };
    if (parse_value(text, path, workspace, &failure))
    {
        if (workspace->is_map())
            return workspace_state::sound;
        failure.message = "Expected a map";
        failure.add_context(path, -1, -1);
    }
    *complaint = failure.format();
    return workspace_state::malformed;
}

// False when the file is still in its place.
bool keep_damaged(const std::string& path, const std::string& complaint)
{
    std::string outcome;
    const bool renamed = set_damaged_file_aside(path, &outcome);
    show_failure(complaint + "\n\n" + outcome);
    return renamed;
}

// A window that came back with the session has never read its workspace.
bool may_replace(const std::string& path)
{
    value old;
    std::string complaint;
    const workspace_state state = load(path, &old, &complaint);
    return state == workspace_state::missing || state == workspace_state::sound || keep_damaged(path, complaint);
}

bool store(const std::string& path, const value& workspace, std::string* reason)
{
    string_buffer text;
    write_pretty_value(workspace, &text);
    return write_file(path.c_str(), text.data(), text.size(), reason);
}

// Some project files hold the state of their window too.
bool is_combined(const value& project)
{
    return project.is_map() && std::ranges::any_of(std::array{ "layout", "side_bar_width", "file_history" },
                                                   [&](const char* key) { return project.as_map().contains(key); });
}

// The project file is cut down only once the rest is safe. After a failure the next read tries again.
void split(const std::string& project_path, const std::string& workspace_path, value* workspace, value* project)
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
    if (!store(workspace_path, *workspace, &reason) || !write_project_file(project_path, kept, &reason))
        log_helper() << "Unable to split project " << project_path << ": " << reason;
    *project = std::move(kept);
}

} // namespace

bool workspace_list::read_workspace(const std::string& project_path, value* workspace, value* project)
{
    if (!project_path.starts_with('/'))
        return false;

    std::string complaint;
    if (!read_project_file(project_path, project, &complaint))
    {
        show_failure(complaint);
        return false;
    }

    const std::string path = with_extension(project_path, workspace_extension);
    *workspace = value_map();
    switch (load(path, workspace, &complaint))
    {
    case workspace_state::missing:
        if (is_combined(*project))
            split(project_path, path, workspace, project);
        break;
    case workspace_state::unreadable: keep_damaged(path, complaint); break;
    case workspace_state::malformed: keep_damaged(path, complaint); return false;
    case workspace_state::sound: break;
    }
    commit(project_path);
    return true;
}

bool workspace_list::write_workspace(const std::string& project_path, const value& workspace)
{
    const std::string path = with_extension(project_path, workspace_extension);
    std::string reason = "The damaged file is in its way.";
    if (!may_replace(path) || !store(path, workspace, &reason))
    {
        show_failure("Unable to write workspace " + path + "\n\n" + reason);
        return false;
    }
    commit(project_path);
    return true;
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
