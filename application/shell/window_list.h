#pragma once

#include "application/project/workspace_list.h"
#include "application/shell/session_keeper.h"
#include "px/application.h"
#include "ui/model/history_list.h"
#include "ui/window/window.h"

class binding_map;
class plugin_loader;
class pointer_binding_map;
struct command_line;

// Knows every editor window: it makes them, is asked before one closes, and takes what comes to the application as a
// whole. The windows belong to the platform. Main thread only.
class window_list final : public window_handler, public px_application_event_handler, public window_owner
{
public:
    // What is given by pointer is borrowed, and the plugins may be null. The session's layer belongs to no file: it
    // holds what new windows start from.
    window_list(px_file_system* file_system, catalogue* packages, settings_loader* loader, plugin_loader* plugins,
                SP<settings> global_settings, SP<settings> session_settings, const binding_map* bindings,
                const pointer_binding_map* pointer_bindings, const theme* look);
    // It neither closes windows nor saves anything.
    ~window_list();

    // What the windows are given.

    const window_services& services() const { return services_; }
    const binding_map* get_bindings() const { return bindings; }
    const pointer_binding_map* get_pointer_bindings() const { return pointer_bindings; }
    const theme* get_theme() const { return look; }
    // Gives the theme to all windows, also to those that are not in the list.
    void set_theme(const theme* new_look);

    // The windows.

    // Both make a window with one empty preview, and answer null when that fails.
    window* new_window(int id, const_substring project_file_name) override; // not shown yet
    edit_window* show_new_window();

    // In the order in which they were made.
    std::vector<edit_window*> editors() const;

    // Null when there is none.
    window* find_window(px_window_t* native) const;
    edit_window* find_window_for_project(const std::string& project_path) const override;
    window* get_last_window() const;   // the one that had the focus last
    window* get_active_window() const; // the same among those on the current desktop

    void update_window_titles();

    // Closing the last window is a quit, and leaves the window in the session.
    bool can_close(window* closing) override;
    void on_close(window* closing) override;
    void on_destroyed(window* lost) override;

    // Commands and requests from outside; open_requests.h has the rules.

    command* find_command(const_substring name) override;

    void handle_command_line(const command_line& cl, void (*on_file_closed)(void*), void* argument);
    void handle_command_line_blob(size_t size, const char* data, void (*on_file_closed)(void*),
                                  void* argument) override;
    void open_files(const std::vector<const char*>& paths) override;
    void new_file() override;

    // Opens the folder in a new window.
    void open_folder(const_substring path);
    history_list& recent_folders() override { return folder_history; }

    // Opens the project in the window that has it already, else in the last one if that is empty, else in a new one.
    void open_project(const std::string& path);
    void prompt_open_project();
    workspace_list& workspaces() override { return workspaces_; }
    void clear_recent_projects() { workspaces_.clear_history(""); }

    // Sessions and quitting.

    // Restores the auto save, unless that is null, or else the session. Answers whether there is a window then.
    bool restore_session(const value& auto_save_session, const value& session);
    value write_session(edit_window::session_data mode) const;

    // Makes the last window the model for new ones.
    void update_session_settings();

    void auto_save_required() override { keeper.auto_saves.auto_save_required(); }
    void auto_save_required_now() override { keeper.auto_saves.auto_save_required_now(); }
    void window_focused() override;

    bool hot_exit_enabled() const;
    bool can_quit() override { return keeper.can_quit(); }
    void display_lost() override { keeper.save_at_once(); }

    // Both end the event loop, unless the user backs out.
    void quit();
    void hot_quit(); // asks only about texts that it cannot keep

private:
    bool contains(const window* candidate) const;
    void read_own_state(const value& session);
    void restore_window(const value_map& entry);
    void bring_back_windows();

    const window_services services_;
    const plugin_loader* const plugins;
    const SP<settings> session_settings;
    const binding_map* const bindings;
    const pointer_binding_map* const pointer_bindings;
    const theme* look;

    std::vector<window*> windows;
    value_array coming_back; // what was in destroyed windows, until they are there again
    int last_window_id = 0;
    history_list folder_history{ history_list::drop_duplicates };
    workspace_list workspaces_;
    session_keeper keeper{ this };
    command_list commands;
};

// From the end of start-up on; null before.
inline window_list* g_window_list = nullptr;
