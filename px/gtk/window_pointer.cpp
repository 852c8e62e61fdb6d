#include "px/gtk/window_pointer.h"

#include "px/gtk/click_count.h"
#include "px/gtk/input_method.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/window_cursor.h"
#include "px/gtk/window_signals.h"

#include <utility>

namespace
{

constexpr float steps_per_notch = 3;
constexpr float touchpad_pixels_per_unit = 50;

bool g_mouse_captured = false;

// The pointer is at the middle of its pixel.
point pixel_centre(double x, double y)
{
    return { x + 0.5, y + 0.5 };
}

// X11's buttons 4 to 7 are the wheel.
px_button_t translate_button(unsigned button)
{
    switch (button)
    {
    case GDK_BUTTON_PRIMARY: return px_button_t::left;
    case GDK_BUTTON_MIDDLE: return px_button_t::middle;
    case GDK_BUTTON_SECONDARY: return px_button_t::right;
    }
    return button >= 8 && button - 4 <= unsigned(px_button_t::last) ? px_button_t(button - 4) : px_button_t::none;
}

point scroll_delta(const GdkEventScroll& event)
{
    switch (event.direction)
    {
    case GDK_SCROLL_UP: return { 0, -1 };
    case GDK_SCROLL_DOWN: return { 0, 1 };
    case GDK_SCROLL_LEFT: return { -1, 0 };
    case GDK_SCROLL_RIGHT: return { 1, 0 };
    default: return { event.delta_x, event.delta_y };
    }
}

bool is_from_touchpad(const GdkEventScroll& event)
{
    GdkDevice* device = gdk_event_get_source_device(reinterpret_cast<const GdkEvent*>(&event));
    return event.direction == GDK_SCROLL_SMOOTH && device && gdk_device_get_source(device) == GDK_SOURCE_TOUCHPAD;
}

} // namespace

window_pointer::window_pointer(px_window_t* window) : window(window)
{
    GtkWidget* view = window->view;
    gtk_widget_add_events(
        view, GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK | GDK_SCROLL_MASK | GDK_SMOOTH_SCROLL_MASK |
                  GDK_LEAVE_NOTIFY_MASK |
                  (window->has(px_window_no_mouse_motion) ? GDK_BUTTON_MOTION_MASK : GDK_POINTER_MOTION_MASK));
    for (const char* signal : { "button-press-event", "button-release-event" })
        connect_signal(window, view, signal, [this](GdkEventButton* event) { return on_button(*event); });
    connect_signal(window, view, "motion-notify-event", [this](GdkEventMotion* event) { return on_motion(*event); });
    connect_signal(window, view, "scroll-event", [this](GdkEventScroll* event) { return on_scroll(*event); });
    connect_signal(window, view, "leave-notify-event", [this](GdkEventCrossing* event) { return on_leave(*event); });

    // After either of these the release will go to somebody else: to a menu or another program, or to a dialog.
    connect_signal(window, view, "grab-broken-event", [this](GdkEventGrabBroken* event) {
        if (!event->keyboard)
            cancel_drag();
        return false;
    });
    connect_signal(window, view, "grab-notify", [this](gboolean free_again) {
        if (!free_again && (g_mouse_captured || held_side_buttons))
            cancel_drag();
    });
}

bool window_pointer::on_button(const GdkEventButton& event)
{
    const bool pressed = event.type == GDK_BUTTON_PRESS;
    const px_button_t button = translate_button(event.button);
    // GDK follows the second and third press with an event of its own.
    if ((!pressed && event.type != GDK_BUTTON_RELEASE) || button == px_button_t::none)
        return true;

    const uint32_t held =
        (held_buttons(event.state) & ~px_modifier_of(button)) | (pressed ? px_modifier_of(button) : 0);
    held_side_buttons = held & ~(2 * px_modifier_of(px_button_t::middle) - 1);
    if (!is_inside(event.x, event.y) && !g_mouse_captured)
        return false;

    last_mouse = pixel_centre(event.x, event.y);
    window->cursor->pointer_is_over();
    if (pressed && window->input->is_composing())
        window->input->discard_composition();
    const px_button_action_t action = pressed ? px_button_action_t(get_click_count()) : px_button_action_t::released;
    return deliver_event(window, { .type = px_event_type::mouse_button,
                                   .mouse_button = { last_mouse.x, last_mouse.y, button, action,
                                                     translate_modifiers(event.state) | held } });
}

bool window_pointer::on_motion(const GdkEventMotion& event)
{
    window->cursor->unhide();
    const bool inside = is_inside(event.x, event.y);
    const uint32_t held = held_buttons(event.state);
    if (held ? !inside && !g_mouse_captured : window->has(px_window_no_mouse_motion))
        return false;

    const point at = pixel_centre(event.x, event.y);
    const point moved = at - std::exchange(last_mouse, at);
    if (const auto before = std::exchange(last_mouse_move_timestamp, event.time))
        velocity.add(moved, int32_t(event.time - *before) / 1000.0);
    if (inside)
        window->cursor->pointer_is_over();

    const point speed = velocity.mean();
    const uint32_t modifiers = translate_modifiers(event.state) | (held & px_modifier_of(px_button_t::left));
    return deliver_event(window, { .type = px_event_type::mouse_motion,
                                   .mouse_motion = { at.x, at.y, moved.x, moved.y, speed.x, speed.y, modifiers } });
}

bool window_pointer::on_scroll(const GdkEventScroll& event)
{
    if (!is_inside(event.x, event.y) && !g_mouse_captured)
        return false;
    const point at = pixel_centre(event.x, event.y), delta = scroll_delta(event);
    px_scroll_event_t scroll{ .x = at.x, .y = at.y };
    scroll.modifiers = translate_modifiers(event.state) | held_buttons(event.state);

    if (event.is_stop)
    {
        if (!std::exchange(in_scroll_gesture, false))
            return true;
        scroll.phase = px_scroll_phase::ended;
    }
    else if (is_from_touchpad(event))
    {
        scroll.phase = std::exchange(in_scroll_gesture, true) ? px_scroll_phase::changed : px_scroll_phase::began;
        scroll.pixel_dx = float(delta.x) * touchpad_pixels_per_unit;
        scroll.pixel_dy = float(delta.y) * touchpad_pixels_per_unit;
    }
    else
    {
        scroll.line_dx = float(delta.x);
        scroll.line_dy = float(delta.y);
        scroll.step_dx = scroll.line_dx * steps_per_notch;
        scroll.step_dy = scroll.line_dy * steps_per_notch;
    }
    return deliver_event(window, { .type = px_event_type::scroll, .scroll = scroll });
}

bool window_pointer::on_leave(const GdkEventCrossing& event)
{
    // When a drag ends outside, the pointer leaves once more.
    if (event.detail != GDK_NOTIFY_INFERIOR && !held_buttons(event.state))
        run_unless_held(window, [this] { deliver_event(window, { px_event_type::mouse_left }); });
    return false;
}

void window_pointer::cancel_drag()
{
    held_side_buttons = 0;
    run_unless_held(window, [this] { deliver_event(window, { px_event_type::drag_cancelled }); });
}

bool window_pointer::is_inside(double x, double y) const
{
    const point size = px_window_size(window);
    return x >= 0 && x <= size.x && y >= 0 && y <= size.y;
}

uint32_t window_pointer::held_buttons(unsigned state) const
{
    return (state & GDK_BUTTON1_MASK ? px_modifier_of(px_button_t::left) : 0) |
           (state & GDK_BUTTON2_MASK ? px_modifier_of(px_button_t::middle) : 0) |
           (state & GDK_BUTTON3_MASK ? px_modifier_of(px_button_t::right) : 0) | held_side_buttons;
}

// X11 keeps the pointer with a window from a press to its release, so there is nothing to ask it for.
void px_capture_mouse(px_window_t*)
{
    g_mouse_captured = true;
}

void px_release_mouse()
{
    g_mouse_captured = false;
}
