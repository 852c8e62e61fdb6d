// What an editor window borrows from the application.
#pragma once

#include "base/substring.h"
#include "ui/settings/settings.h"

class catalogue;
class command;
class edit_window;
class history_list;
class plugin_loader;
class px_file_system;
class settings_loader;
class window;
class workspace_list;

// The list of all editor windows, as one of them sees it.
class window_owner
{
public:
    // It is not shown yet, and its root is an edit_window. Id 0 stands for a fresh one. Null when that fails.
    virtual window* new_window(int id, const_substring project_file_name) = 0;

    // Null when there is none.
    virtual edit_window* find_window_for_project(const std::string& project_path) const = 0;
    virtual workspace_list& workspaces() = 0;
    virtual history_list& recent_folders() = 0;

    // Among the application's commands; null when there is none.
    virtual command* find_command(const_substring name) = 0;

    // The session has changed, and is to be saved soon, or at once.
    virtual void auto_save_required() = 0;
    virtual void auto_save_required_now() = 0;

protected:
    ~window_owner() = default;
};

struct window_services
{
    window_owner* windows;
    px_file_system* file_system;
    catalogue* packages;
    settings_loader* loader;
    plugin_loader* plugins; // may be null
    SP<settings> preferences;
};
