#pragma once

#include "px/detail/mouse_velocity.h"
#include "px/gtk/native_window.h"

#include <optional>

// Turns what the mouse and the touchpad do over a window's view into events.
class window_pointer
{
public:
    explicit window_pointer(px_window_t* window);

    // Where the last button or motion event was.
    point position() const { return last_mouse; }

private:
    bool on_button(const GdkEventButton& event);
    bool on_motion(const GdkEventMotion& event);
    bool on_scroll(const GdkEventScroll& event);
    bool on_leave(const GdkEventCrossing& event);
    void cancel_drag();

    bool is_inside(double x, double y) const;
    uint32_t held_buttons(unsigned state) const;

    px_window_t* const window;

    point last_mouse;
    std::optional<uint32_t> last_mouse_move_timestamp; // the X server's, in milliseconds, as are the others
    mouse_velocity velocity;

    uint32_t held_side_buttons = 0; // the state of an event tells only of the first three
    bool in_scroll_gesture = false;
};
