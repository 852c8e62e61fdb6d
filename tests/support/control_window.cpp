#include "tests/support/control_window.h"

#include "base/unicode.h"
#include "px/gtk/window_canvas.h"
#include "tests/support/value_literal.h"
#include "ui/input/input_automata.h"
#include "ui/input/key_map_file.h"
#include "ui/input/pointer_automata.h"

namespace
{

constexpr int drag_steps = 4;
constexpr float steps_per_notch = 3;

void require(bool condition, const std::string& failure)
{
    if (!condition)
        throw std::runtime_error(failure);
}

// Returns when a frame has begun and ended after this call, and the X server has drawn it.
void wait_for_frame(px_window_t* native)
{
    const window_share keep = native->shared_from_this();
    native->handler->pre_paint();
    native->handler->pre_sleep();
    flush_dirty_rects(native);
    GdkFrameClock* clock = gtk_widget_get_frame_clock(native->view);
    const gint64 before = gdk_frame_clock_get_frame_counter(clock);
    gdk_frame_clock_request_phase(clock, GDK_FRAME_CLOCK_PHASE_PAINT);
    require(run_until([&] { return native->closed || gdk_frame_clock_get_frame_counter(clock) > before; }),
            "the window is not painted");
    gdk_display_sync(gdk_display_get_default());
}

} // namespace

control_window::control_window(SP<control> root, point size, const theme* look, uint32_t flags)
    : shown(window::create(size.x, size.y, "Controls", flags, std::move(root), look))
{
    require(shown, "there is no display: the fixture must be a desktop_test");
    shown->set_handler(this);
    shown->get_input_automata()->set_binding_map(&keys);
    shown->get_pointer_automata()->set_binding_map(&buttons);

    px_window_t* native = shown->px_window();
    px_show_window(native);
    require((flags & px_window_popup) || run_until([&] { return px_has_input_focus(native); }),
            "the window does not get the focus");
    settle();
    wait_for_frame(native);
}

control_window::~control_window()
{
    if (shown)
        px_destroy_window(shown->px_window());
}

void control_window::bind_keys(const std::string& entries)
{
    load_binding_map_from_value(parsed(entries), &keys);
}

void control_window::bind_mouse(const std::string& entries)
{
    buttons.load_from_value(parsed(entries));
}

bool control_window::send(px_event_t event)
{
    return shown && deliver_event(shown->px_window(), event);
}

bool control_window::run(std::string command)
{
    std::ranges::replace(command, '\'', '"');
    return send({ .type = px_event_type::command, .command = command.c_str() });
}

bool control_window::key(const std::string& name)
{
    key_match_t match;
    require(key_match_from_string(name, &match), "no such key: " + name);
    const uint32_t code = match.key ? match.key : match.character;
    const bool used = send({ .type = px_event_type::key, .key = { true, code, match.modifiers } });
    send({ .type = px_event_type::key, .key = { false, code, match.modifiers } });
    return used;
}

void control_window::type(const std::string& text)
{
    for (const wchar_t c : convert_utf8_to_wstring(text.data(), text.size()))
        send({ .type = px_event_type::character, .character = { uint32_t(c) } });
}

bool control_window::move_mouse(point to, uint32_t modifiers)
{
    const point moved = to - std::exchange(mouse, to);
    return send({ .type = px_event_type::mouse_motion,
                  .mouse_motion = { to.x, to.y, moved.x, moved.y, 0, 0, modifiers | held_buttons } });
}

bool control_window::press(point at, px_button_t button, int clicks, uint32_t modifiers)
{
    mouse = at;
    held_buttons |= px_modifier_of(button);
    return send({ .type = px_event_type::mouse_button,
                  .mouse_button = { at.x, at.y, button, px_button_action_t(clicks), modifiers | held_buttons } });
}

bool control_window::release(point at, px_button_t button, uint32_t modifiers)
{
    mouse = at;
    held_buttons &= ~px_modifier_of(button);
    return send({ .type = px_event_type::mouse_button,
                  .mouse_button = { at.x, at.y, button, px_button_action_t::released, modifiers | held_buttons } });
}

bool control_window::click(point at, px_button_t button, int clicks, uint32_t modifiers)
{
    move_mouse(at, modifiers);
    const bool used = press(at, button, clicks, modifiers);
    release(at, button, modifiers);
    return used;
}

void control_window::drag(point from, point to, uint32_t modifiers)
{
    move_mouse(from, modifiers);
    press(from, px_button_t::left, 1, modifiers);
    for (double step = 1; step <= drag_steps; step++)
        move_mouse({ std::lerp(from.x, to.x, step / drag_steps), std::lerp(from.y, to.y, step / drag_steps) },
                   modifiers);
    release(to, px_button_t::left, modifiers);
}

bool control_window::scroll(point at, point notches, uint32_t modifiers)
{
    const float dx = float(notches.x), dy = float(notches.y);
    return send({ .type = px_event_type::scroll,
                  .scroll = { .x = at.x,
                              .y = at.y,
                              .line_dx = dx,
                              .line_dy = dy,
                              .step_dx = dx * steps_per_notch,
                              .step_dy = dy * steps_per_notch,
                              .modifiers = modifiers | held_buttons } });
}

bool control_window::finish_animations()
{
    return run_until([this] { return !shown || !shown->is_animating(); });
}

void control_window::paint()
{
    require(shown, "the window has closed");
    wait_for_frame(shown->px_window());
}

screen_picture control_window::picture()
{
    drain_main_queue();
    paint();
    require(shown, "the window has closed");

    GtkWidget* view = shown->px_window()->view;
    const recti size = view_bounds(shown->px_window());
    const int scale = gtk_widget_get_scale_factor(view);
    int x = 0, y = 0;
    gdk_window_get_origin(gtk_widget_get_window(view), &x, &y);
    return screen_picture({ x * scale, y * scale, (x + size.x2) * scale, (y + size.y2) * scale });
}

screen_picture control_window::repainted_picture()
{
    require(shown, "the window has closed");
    shown->mark_dirty();
    return picture();
}
