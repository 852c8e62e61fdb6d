#pragma once

#include "application/window/edit_window.h"
#include "px/directory_watch.h"

// A window's project: it keeps the project file and the window's folders and settings in step, and carries the window
// from one workspace to another. Without a project the folders live in the session.
class window_project
{
public:
    // It follows the project file from the start, but reads it only at reload_project or when it changes.
    window_project(edit_window& owner, std::string project_file_name);
    ~window_project();

    // Empty without a project.
    const std::string& file_name() const { return project_file_name; }
    // What the file held when it was last read without a fault, with the folders as they are now.
    const value& data() const { return project_data; }

    // These two then write to the file what the user has done to the folders since it was read, unless it cannot be
    // read. Their failures are shown later, so neither runs the main loop.

    // Takes over what the file holds.
    void reload_project();
    // Takes over what has happened to the window's folders.
    void sync_project();

    // What could not be written yet waits in the session.
    void write_session(value_map* out) const;
    void read_session(const value_map& in);

    // These may run dialogs.

    // Answers false when that fails, and without a project.
    [[nodiscard]] bool write_workspace(edit_window::session_data what);
    void save_workspace_as();
    // Leaves the sheets in the present workspace, and asks about the texts that it cannot keep there. The empty name
    // stands for no project. One that another window has open brings that window to the front instead.
    void switch_workspace(const std::string& name);
    void close_workspace() { switch_workspace(""); }
    // The list "Switch Project".
    void prompt_select_workspace();

private:
    void did_write_file(const value& details);
    void folder_of_file_changed();
    void set_file(const std::string& name);
    void write_file();
    void apply_project_data();
    value_map data_with_folders(const std::string& file) const;

    edit_window* other_window_with(const std::string& name) const;
    bool yield_to_other_window(const std::string& name) const;
    void clear_window();

    edit_window& owner;
    std::string project_file_name;
    std::unique_ptr<px_watch_t, void (*)(px_watch_t*)> watch{ nullptr, px_cancel_watch };
    // The file as it was last read or written.
    std::pair<int64_t, int64_t> known_version;
    value stored_data;
    value project_data;
    int project_sync_blocked = 0; // while the folders are rebuilt from a file, they are not written to it
};
