// What an editor window borrows from the application.
#pragma once

#include "ui/control/control.h"
#include "ui/settings/settings.h"

class catalogue;
class edit_window;
class history_list;
class px_file_system;
class settings_loader;
class TextBufferView;
class window;
class workspace_list;

// The list of all editor windows, as one of them sees it.
class window_owner
{
public:
    // Makes an editor window that is not shown yet. Id 0 stands for a fresh one. Answers null when that fails.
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

    // One of the windows has gained the focus.
    virtual void window_focused() = 0;

protected:
    ~window_owner() = default;
};

// The plugins, as a window sees them. They hear of its documents from the text controls.
class window_plugins
{
public:
    // The window's constructor and destructor call these.
    virtual void register_window_control(edit_window* window) = 0;
    virtual void deregister_window_control(edit_window* window) = 0;

    // Appends to the list.
    virtual void create_window_commands(edit_window* window, command_list* out) = 0;
    // Runs a line of the console. The view may be null.
    virtual void run_line(const std::string& code, edit_window* window, const SP<TextBufferView>& view) = 0;

protected:
    ~window_plugins() = default;
};

struct window_services
{
    window_owner* windows;
    px_file_system* file_system;
    catalogue* packages;
    settings_loader* loader;
    window_plugins* plugins; // may be null
    SP<settings> preferences;
};
