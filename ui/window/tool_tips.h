#pragma once

#include "ui/window/window.h"

// Shows a control's tool tip once the pointer has rested on it. From then on the tips of other controls show at once,
// until the pointer has been on none for as long.
class tool_tips : window_handler
{
public:
    explicit tool_tips(window& owner) : owner(owner) {}
    tool_tips(const tool_tips&) = delete;
    ~tool_tips() override { hide_tool_tip_window(); }

    void mouse_moved(point position);
    // Hides the tip of a control that is no longer where the pointer rests, as that of a panel which a key has closed.
    void layout_updated();
    void exit_tool_tip_mode();
    // Gives the tip the window's new theme, since the old one may be about to go.
    void theme_changed();

private:
    void maybe_enter_tool_tip_mode();
    void maybe_exit_tool_tip_mode();
    bool has_rested() const;
    void show_tool_tip_window();
    void fit_tool_tip_window();
    void hide_tool_tip_window();
    SP<control> find_source(point position) const;

    bool can_close(window*) override { return true; }
    void on_close(window*) override { tool_tip_window = nullptr; }

    window& owner;
    bool tool_tip_mode = false;
    SP<control> tool_tip_source;      // the control under the pointer that has a tip
    point tool_tip_position;          // where the pointer was when that changed,
    int64_t tool_tip_source_time = 0; // and when
    window* tool_tip_window = nullptr;
};

// Where a tip of that size goes: below its source or else above it, and within the source's screen.
point place_tool_tip(rect source, point size, const std::vector<px_screen_t>& screens);
