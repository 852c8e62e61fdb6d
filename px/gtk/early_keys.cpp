#include "px/gtk/early_keys.h"

#include "base/clock.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/unasked_dialog.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>

#include <deque>
#include <utility>

namespace
{

constexpr int focus_patience_ms = 500, window_patience_ms = 5000;
// GTK shows the button that Enter has pressed twice for 250 ms, and looks at the disk in between.
constexpr int file_dialog_patience_ms = 1500;
// Whoever types ahead does not pause for so long.
constexpr uint32_t pause_ms = 1000;

// Never destroyed, like the windows.
auto& g_early_keys = *new std::deque<event_ptr>;
// The window that is about to get the focus.
GtkWindow* g_next_window = nullptr;
int64_t g_focus_deadline = 0;
// A command may leave the rest of its work to a later turn of the loop, as those of the command palette do.
bool g_last_key_has_work_left = false;
// The text that the first key waits for. Only compared: it may be gone.
const px_input_client* g_awaited_text = nullptr;

bool must_wait_for_focus()
{
    // After slow work the news of the focus may be waiting too.
    if (g_next_window && !gtk_window_is_active(g_next_window) &&
        (time_now_milliseconds() < g_focus_deadline || gdk_events_pending()))
        return true;
    g_clear_weak_pointer(&g_next_window);
    return false;
}

px_input_client* focused_text()
{
    px_window_t* window = get_current_window();
    return window ? window->handler->get_input_client() : nullptr;
}

// What the user types for a text is meant for nothing else, so it is dropped when the user leaves that text.
bool must_wait_for_text()
{
    if (gtk_grab_get_current()) // by a dialog or a menu, which may have come uncalled
        return g_awaited_text;
    px_input_client* text = focused_text();
    if (g_awaited_text && text != g_awaited_text)
        g_early_keys.clear();
    g_awaited_text = text && !text->takes_keys() ? text : nullptr;
    return g_awaited_text;
}

uint32_t pause_before(const GdkEventKey& key)
{
    static uint32_t last_press = 0;
    if (key.type != GDK_KEY_PRESS || key.is_modifier)
        return 0;
    return key.time - std::exchange(last_press, key.time);
}

bool is_shortcut_of(px_input_client* text, const GdkEventKey& key)
{
    return text && text->has_command_for(translate_key(key));
}

// Nobody is to be locked into a text that takes long to read, or out of a dialog that opens meanwhile.
bool passes_the_waiting(const GdkEventKey& key)
{
    const bool was_typed_ahead = pause_before(key) < pause_ms;
    if (!g_awaited_text || gtk_grab_get_current())
        return g_awaited_text;
    const bool is_shortcut = key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK);
    return is_shortcut && !was_typed_ahead && !is_shortcut_of(focused_text(), key);
}

void deliver_key(GdkEvent* key)
{
    if (keep_if_typed_on(key))
        return;
    deliver_to_gtk(key);
    if (key->type != GDK_KEY_PRESS)
        return;
    g_last_key_has_work_left = true;
    px_set_timeout([] { g_last_key_has_work_left = false; }, 0);
}

void await_focus(GtkWindow* window, int patience_ms)
{
    g_set_weak_pointer(&g_next_window, window);
    g_focus_deadline = time_now_milliseconds() + patience_ms;
    px_set_timeout(deliver_early_keys, patience_ms);
}

// All that the X server has sent so far.
void keep_keys_on_their_way(GdkDisplay* display)
{
    std::vector<event_ptr> others;
    while (event_ptr event{ gdk_display_get_event(display) })
        if (is_key(*event))
            g_early_keys.push_back(std::move(event));
        else
            others.push_back(std::move(event));
    for (const event_ptr& event : others)
        gdk_display_put_event(display, event.get());
}

} // namespace

void take_key(GdkEvent* event)
{
    deliver_early_keys();
    const bool must_wait =
        g_last_key_has_work_left || must_wait_for_focus() || must_wait_for_text() || !g_early_keys.empty();
    if (passes_the_waiting(event->key) || !must_wait)
        return deliver_key(event);
    g_early_keys.emplace_back(gdk_event_copy(event));
}

void deliver_early_keys()
{
    return_typing(&g_early_keys);
    if (g_early_keys.empty() || work_hold::active())
        return;
    while (!g_last_key_has_work_left && !must_wait_for_focus() && !must_wait_for_text() && !g_early_keys.empty())
    {
        const event_ptr key = std::move(g_early_keys.front());
        g_early_keys.pop_front();
        // The one that had the focus when it was pressed may have closed.
        if (px_window_t* window = get_current_window())
            g_set_object(&key->key.window, gtk_widget_get_window(GTK_WIDGET(window->toplevel)));
        deliver_key(key.get());
    }
}

bool has_early_press()
{
    return std::ranges::any_of(g_early_keys, [](const event_ptr& key) { return key->type == GDK_KEY_PRESS; });
}

void await_focus(GtkWindow* window)
{
    // Once a window is on the screen, the focus does not take long.
    const auto on_map = +[](GtkWindow* mapped, GdkEvent*, void*) -> gboolean {
        if (mapped == g_next_window)
            await_focus(mapped, focus_patience_ms);
        return false;
    };
    const auto on_active = +[](GtkWindow*, GParamSpec*, void*) { deliver_early_keys(); };
    g_signal_handlers_disconnect_matched(window, G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, &g_next_window);
    g_signal_connect(window, "map-event", G_CALLBACK(on_map), &g_next_window);
    g_signal_connect(window, "notify::is-active", G_CALLBACK(on_active), &g_next_window);
    await_focus(window, gtk_widget_get_mapped(GTK_WIDGET(window)) ? focus_patience_ms : window_patience_ms);
}

void await_end_of_file_dialog(GtkWindow* parent)
{
    await_focus(parent, file_dialog_patience_ms);
}

void pass_focus_on(GtkWindow* closing, GtkWindow* next)
{
    GdkWindow* native = next ? gtk_widget_get_window(GTK_WIDGET(next)) : nullptr;
    if (!native || !gtk_window_is_active(closing))
        return;
    GdkDisplay* display = gdk_display_get_default();
    gdk_x11_display_error_trap_push(display); // it need not be in sight
    XSetInputFocus(gdk_x11_display_get_xdisplay(display), gdk_x11_window_get_xid(native), RevertToParent,
                   gdk_x11_get_server_time(native));
    gdk_x11_display_error_trap_pop_ignored(display);
    keep_keys_on_their_way(display);
    await_focus(next);
}
