#pragma once

#include "ui/settings/file_change_listener.h"
#include "ui/settings/settings.h"

class theme;

// Owns the theme that the preferences name, and keeps it in step with them, with its files and with the desktop's
// choice of scroll bars. The user is told of mistakes. A theme without any rules, with which a window would show
// nothing, leaves the one before it in force; at the start, that is the default theme.
class theme_loader : file_change_listener
{
public:
    theme_loader(SP<catalogue> packages, px_file_system* file_system, SP<settings> preferences);
    ~theme_loader() override;

    // To be called once, at the start.
    void load(std::function<void()> done);
    const theme* current() const { return current_.get(); }

    // From now on the function gets each new theme. The one before it is destroyed when the function has returned.
    void follow_changes(std::function<void(const theme*)> use);

private:
    void reload_theme();
    void load_theme(const_substring name);
    static void reload_theme_helper(void* self);
    static void theme_reloaded_callback(void* self, theme*);
    void use_loaded_theme();
    void report_mistakes();

    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override { on_file_modified(f); }
    void on_file_deleted(const catalogue::file* f) override { on_file_modified(f); }
    void end_changes() override;

    const SP<catalogue> packages;
    px_file_system* const file_system;
    const SP<settings> preferences;
    const SP<settings> theme_settings; // what rules may ask for: the preferences, with "overlay_scroll_bars" as a bool

    std::unique_ptr<theme> current_;
    std::unique_ptr<theme> loading;
    std::function<void(const theme*)> on_loaded;
    std::string reported; // the name of the theme whose mistakes have been shown, unless its files have changed since
    bool files_dirty = false;
};
