#pragma once

#include "ui/settings/settings.h"

class control;
class group_area;
class settings_loader;
class side_bar;

// Which parts of a window the user wants to see.
struct window_settings
{
    bool side_bar_visible = true;
    bool show_minimap = true;
    bool show_tabs = true;
    bool status_bar_visible = true;
    bool menu_visible = true;
    bool show_open_files = false;
};

// Shows and hides the parts of a window. It keeps one set of wishes for the normal mode and one for distraction-free
// mode, and every change goes into the set in force.
class window_display
{
public:
    // All are borrowed. The side bar and the status bar are children of the root while they are shown.
    window_display(control* root, group_area* groups, side_bar* side, control* status_bar, settings_loader* loader);

    const window_settings& current_settings() const
    {
        return distraction_free ? distraction_free_settings : normal_settings;
    }

    // Brings all parts in step with the set in force. The menu bar needs a top-level window for that.
    void apply();

    // Shows or hides one of them:  show(&window_settings::show_minimap, false)
    void show(bool window_settings::*part, bool shown);

    // False while the side bar has no sections: it then stays away even when it is wanted.
    bool can_toggle_side_bar() const;
    // To be called when its sections have changed.
    void maybe_show_side_bar();

    // Does nothing while the side bar is away.
    void focus_side_bar();

    // Full screen is the caller's business.
    void set_distraction_free_mode(bool on);
    bool is_distraction_free_mode() const { return distraction_free; }

    // The layer of all the window's sheets that holds the settings of that mode while it is on.
    const SP<settings>& mode_settings() const { return mode_layer; }

    // These write and read both sets. Reading leaves distraction-free mode.
    void write_session(value_map* out) const;
    void read_session(const value_map& in);

private:
    void attach(control* part, bool attached);
    void apply_minimap(bool show);

    control* const root;
    group_area* const groups;
    side_bar* const side;
    control* const status_bar;
    settings_loader* const loader;

    const SP<settings> mode_layer = make_sp<settings>();
    window_settings normal_settings;
    window_settings distraction_free_settings = {
        .side_bar_visible = false, .show_minimap = false, .show_tabs = false, .status_bar_visible = false
    };
    bool distraction_free = false;
    bool minimap_shown = true;
};
