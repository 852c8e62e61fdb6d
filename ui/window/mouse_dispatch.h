#pragma once

#include "ui/input/pointer_automata.h"
#include "ui/window/hover_tracker.h"
#include "ui/window/tool_tips.h"
#include "ui/window/tracking_rects.h"

// Takes a window's mouse events to the drag that is under way, to the controls under the pointer, and, when none of
// them wants one, through the mouse bindings.
class mouse_dispatch
{
public:
    explicit mouse_dispatch(window& owner) : owner(owner), areas(owner), tips(owner) {}

    void begin_drag(SP<drag_handler> handler);
    void end_drag();
    // Null when none is under way.
    SP<drag_handler> drag() const { return drag_; }
    // Gives the drag the first look at any event of the window. True when nobody else is to get it.
    bool offer_to_drag(const px_event_t& event);

    // These two answer whether the event was used.
    bool handle_button(const px_event_t& event);
    bool handle_scroll(const px_event_t& event);
    void handle_motion(const px_event_t& event);
    void handle_leave();

    px_cursor_t calculate_cursor(point position);
    void hide_tool_tip() { tips.exit_tool_tip_mode(); }
    void theme_changed() { tips.theme_changed(); }
    void layout_updated() { tips.layout_updated(); }
    // Something has happened that may have moved controls.
    void invalidate_tracking_rects() { areas.invalidate(); }

    pointer_automata automata;

private:
    bool run_bound_command(const px_event_t& event, point position);

    window& owner;
    SP<drag_handler> drag_;
    tracking_rects areas;
    hover_tracker hover;
    tool_tips tips;
};
