#pragma once

#include "application/shell/ignored_package_list.h"
#include "application/shell/load_counter.h"
#include "application/shell/session_files.h"
#include "ui/settings/settings.h"

class catalogue;
class command_loader;
class corvane_menu_delegate;
class interface_files;
class plugin_loader;
class settings_loader;
class theme_loader;
class window_list;
struct command_line;

// When the program began; start-up times are measured from it.
extern uint64_t g_startup;

// Brings the editor to its first window, and owns what lives for the whole run. Start-up is a chain of loads that
// complete inside the event loop:
//
//     init: session files, catalogue  ->  catalogue_ready: keys, menus, settings  ->  settings_loaded: theme  ->  start
//
// Loads cannot be cancelled, so the loop must not run again after a loader that is still starting has been destroyed.
class app_loader
{
public:
    static constexpr int package_setup_failed = 2;

    // Both are borrowed.
    app_loader(px_file_system* file_system, command_line* cl);
    // Saves the settings that the engine has changed.
    ~app_loader();

    // To be called once, before the event loop. Answers 0, or the exit status of a start that has failed.
    [[nodiscard]] int init();

private:
    class cat_loaded;

    bool set_up_packages();
    void read_session(const std::string& path, saved_session* target);
    void load_catalogue();
    void catalogue_ready();
    void load_plugins();
    void load_settings(const char* name, std::function<void(SP<settings>)> on_loaded);
    void settings_loaded(SP<settings> preferences);
    void start();
    void restore_session();
    void global_settings_changed();

    px_file_system* const file_system;
    command_line* const cl;
    load_counter pending_loads;
    bool did_run_package_setup = false;
    saved_session session, auto_save_session; // until they are restored

    // Each may borrow from those above it.
    ignored_package_list ignored_packages;
    SP<catalogue> packages;
    std::unique_ptr<settings_loader> loader;
    SP<settings> global_settings;
    std::unique_ptr<interface_files> interface;
    std::unique_ptr<command_loader> palette_commands;
    std::unique_ptr<theme_loader> themes;
    std::unique_ptr<plugin_loader> plugins;
    std::unique_ptr<window_list> windows;
    std::unique_ptr<corvane_menu_delegate> menu_delegate;
};
