#pragma once

#include "ui/widgets/overlay_fade.h"
#include "ui/widgets/scroll_bar_control.h"

// The two bars of a scroll area and the corner between them. They are made when the first is needed, and are the
// area's children while they are shown.
class scroll_bars
{
public:
    struct choice
    {
        bool any() const { return vertical || horizontal; }

        bool vertical = false;
        bool horizontal = false;
    };

    scroll_bars(control* area, scroll_data_source* source) : area(area), source(source) {}
    ~scroll_bars();

    // The width of the vertical bar and the height of the horizontal one. Makes the bars when they are missing.
    point thickness();
    // 0 while it is not shown.
    double vertical_width() const;
    // Shows these bars along the area's edges, and no others.
    void show(choice wanted);
    bool is_bar(const control* c) const { return vertical_bar.get() == c || horizontal_bar.get() == c; }

    void set_window(window* to);
    void set_background(color tint, bool is_light);

    void set_overlay(bool on);
    bool is_overlay() const { return overlay; }
    // These matter to overlay bars only.
    void flash();
    void on_mouse_motion();
    void enter_exit_scroll_action(bool began);
    void enter_exit_bar(const control* bar, bool entered);

private:
    class opacity_animation;

    void restart_fade();
    // True while the opacities will go on changing.
    bool update_scroll_bar_opacity(double now);
    void set_opacities(float pucks, float vertical_track, float horizontal_track);

    control* const area;
    scroll_data_source* const source;
    SP<scroll_bar_control> vertical_bar; // made together with the next two
    SP<scroll_bar_control> horizontal_bar;
    SP<themed_control> corner;
    bool overlay = false;
    bool last_bar_vertical = true; // whether the pointer was last on the vertical bar
    overlay_fade fade;
};
