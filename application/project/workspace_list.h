#pragma once

#include "ui/model/history_list.h"

inline constexpr char workspace_extension[] = "corvane-workspace";
inline constexpr char elsewhere_reason[] =
    "A link in its path leads to another folder than before. To keep the project there, use Save Project As.";

// What an open project's files were when they were last read or written here. The session keeps it.
struct known_workspace
{
    std::string versions;  // of the workspace and its copies, by workspace_version, with blanks between them
    std::string folder;    // by project_folder; empty when it is not known
    std::string folder_id; // its device and inode, by which it is known where it has moved
};

// The recent projects, and the reader and writer of their workspaces. A workspace lies beside its project file and
// holds the session of the project's window, with its unsaved texts; so one that is damaged, or that somebody else has
// written since it was read, is renamed, never replaced. Where there is no place for it, workspace_copies.h keeps it.
// One that somebody else has written is a list_of_tabs to whoever reads it.
class workspace_list
{
public:
    // Both tell of a failure in a dialog, during which the main loop runs, and make a success the most recent project.
    // A project that has no workspace yet gives the empty map. A path that is not absolute fails without a word, and so
    // does writing when the project file has gone. Nothing is written to a project that is_elsewhere.
    [[nodiscard]] bool read_workspace(const std::string& project_path, value* workspace, value* project);
    [[nodiscard]] bool write_workspace(const std::string& project_path, const value& workspace);

    known_workspace known(const std::string& project_path) const;
    void set_known(const std::string& project_path, const known_workspace& state);
    // Takes the folder that the path leads to now for the project's own.
    void adopt_folder(const std::string& project_path);
    // Whether the path leads to the open project. It may lead through a link.
    bool leads_to(const std::string& path, const std::string& open_project) const;
    // Whether a link has put another folder in the place of the project's own. There may be a project of the same name.
    bool is_elsewhere(const std::string& project_path) const;

    // The paths of the project files, the newest first.
    const history_list& recent() const { return history; }
    void commit(const std::string& project_path) { history.commit_entry(project_path); }
    // Removes all recent projects but the given one; the empty path stands for none.
    void clear_history(const std::string& keep);

    friend bool from_value(const value& v, workspace_list* out);

private:
    history_list history{ history_list::drop_duplicates };
    std::map<std::string, known_workspace> known_workspaces; // by the path of the project
};

value to_value(const workspace_list& list);
bool from_value(const value& v, workspace_list* out);
