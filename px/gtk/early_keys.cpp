#include "px/gtk/early_keys.h"

#include "base/clock.h"
#include "px/awaited_work.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/run_loop.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>

#include <algorithm>
#include <deque>
#include <utility>

struct awaited_work
{
    const std::weak_ptr<px_input_client> text;
    const std::function<void()> stop;
};

namespace
{

constexpr int focus_patience_ms = 500, window_patience_ms = 5000, reading_patience_ms = 5000;

// An event, or else a request to quit.
struct early_input
{
    event_ptr event;
    std::function<void()> request;
    int64_t since = time_now_milliseconds();
};

// Never destroyed, like the windows.
auto& g_early = *new std::deque<early_input>;
auto& g_awaited = *new std::vector<awaited_work*>;
// The window that is about to get the focus, and the one from which the editor has opened it, which is only compared.
GtkWindow* g_next_window = nullptr;
const px_window_t* g_opener = nullptr;
int64_t g_focus_deadline = 0;
// A command may leave the rest of its work to a later turn of the loop, as those of the command palette do. There may
// be several: one that asks a question goes on after the key that answers it.
int g_keys_with_work_left = 0;

// Null for a dialog. A key from a window or a dialog that has closed since is for the current window.
px_window_t* window_for(const GdkEvent& event)
{
    px_window_t* const window = window_of(event.any.window);
    return window || !is_key(event) || gdk_window_is_visible(event.any.window) ? window : get_current_window();
}

void address(GdkEvent* key, px_window_t* window)
{
    if (window)
        g_set_object(&key->any.window, gtk_widget_get_window(GTK_WIDGET(window->toplevel)));
}

bool is_focus_on_its_way()
{
    // After slow work the news of the focus may be waiting too.
    return g_next_window && !gtk_window_is_active(g_next_window) &&
           (time_now_milliseconds() < g_focus_deadline || gdk_events_pending());
}

// Ends the wait for the next window once that has the focus, or has been denied it. What was typed for it in its opener
// is its own from then on.
void follow_next_window()
{
    if (is_focus_on_its_way())
        return;
    if (px_window_t* const next = window_awaiting_focus())
    {
        for (const early_input& early : g_early)
            if (early.event && is_key(*early.event) && g_opener && window_for(*early.event) == g_opener)
                address(early.event.get(), next);
        // Another program may have got the focus.
        if (std::ranges::none_of(open_windows(), [](const window_share& w) { return w->focused; }))
            make_current_window(next);
    }
    g_clear_weak_pointer(&g_next_window);
}

// Null when something else has the keys.
px_input_client* text_in(px_window_t* window)
{
    return window ? window->handler->get_input_client() : nullptr;
}

// The same for a dialog or a menu.
px_input_client* text_in_front(px_window_t* window)
{
    return gtk_grab_get_current() || is_dialog_open() ? nullptr : text_in(window);
}

bool may_lead_elsewhere(const early_input& early)
{
    const GdkEventType type = early.event ? early.event->type : GDK_DELETE;
    return type == GDK_DELETE || type == GDK_BUTTON_PRESS || (type == GDK_KEY_PRESS && is_shortcut(early.event->key));
}

// Letters wait as long as the text is being read. But a disk may not answer, and nobody is to be locked in.
bool is_reading_awaited()
{
    const int64_t given_up = time_now_milliseconds() - reading_patience_ms;
    return std::ranges::none_of(
        g_early, [=](const early_input& early) { return early.since <= given_up && may_lead_elsewhere(early); });
}

bool is_busy(px_input_client* text)
{
    return text && (px_is_work_awaited(text) || (!text->takes_keys() && is_reading_awaited()));
}

bool stops_work(const GdkEvent& event)
{
    return event.type == GDK_KEY_PRESS && event.key.keyval == GDK_KEY_Escape &&
           px_is_work_awaited(text_in_front(window_for(event)));
}

void stop_work_in(const px_input_client* text)
{
    const auto work = std::ranges::find_if(g_awaited, [=](auto* w) { return w->text.lock().get() == text; });
    if (const std::function<void()> stop = (*work)->stop) // a copy, since it deletes its work
        stop();
}

// The first that nothing holds up. Each window has an order of its own, and a request waits for all that was before it.
std::deque<early_input>::iterator next_in_turn()
{
    const bool keys_wait = g_keys_with_work_left > 0 || g_next_window;
    std::vector<px_window_t*> busy;
    for (auto next = g_early.begin(); next != g_early.end(); ++next)
    {
        if (next->request)
            return busy.empty() ? next : g_early.end();
        if (keys_wait && is_key(*next->event))
            break;
        px_window_t* const window = window_for(*next->event);
        const bool is_held =
            std::ranges::count(busy, window) > 0 || (is_key(*next->event) && is_busy(text_in_front(window)));
        if (!is_held || stops_work(*next->event))
            return next;
        busy.push_back(window);
    }
    return g_early.end();
}

void deliver(GdkEvent* event)
{
    const bool is_press = event->type == GDK_KEY_PRESS;
    if (is_key(*event))
        address(event, window_for(*event));
    if (is_press && stops_work(*event))
        return stop_work_in(text_in_front(window_for(*event)));
    if (is_press && modal_dialog::is_typed_on(event->key))
        return;
    deliver_to_gtk(event);
    if (is_press)
        hold_keys_for_a_turn();
}

void take(early_input input)
{
    g_early.push_back(std::move(input));
    deliver_early_input();
    if (!g_early.empty() && may_lead_elsewhere(g_early.back()))
        px_set_timeout(deliver_early_input, reading_patience_ms);
}

void await_focus(GtkWindow* window, int patience_ms)
{
    g_set_weak_pointer(&g_next_window, window);
    g_focus_deadline = time_now_milliseconds() + patience_ms;
    px_set_timeout(deliver_early_input, patience_ms);
}

std::vector<event_ptr> take_events_so_far(GdkDisplay* display)
{
    gdk_display_sync(display);
    std::vector<event_ptr> events;
    while (event_ptr event{ gdk_display_get_event(display) })
        events.push_back(std::move(event));
    return events;
}

} // namespace

px_awaited_work::px_awaited_work(px_input_client* text, std::function<void()> stop)
    : work(new awaited_work{ text ? text->lifetime() : std::weak_ptr<px_input_client>(), std::move(stop) })
{
    g_awaited.push_back(work.get());
}

px_awaited_work::~px_awaited_work()
{
    const px_input_client* const text = work->text.lock().get();
    if (std::erase(g_awaited, work.get()) > 0 && text)
    {
        const auto is_click = [](const early_input& i) { return i.event && i.event->type == GDK_BUTTON_PRESS; };
        const auto is_for_text = [=](const early_input& i) {
            return i.event && is_key(*i.event) && text_in(window_for(*i.event)) == text;
        };
        const auto click = std::ranges::find_if(g_early, is_click);
        g_early.erase(std::remove_if(g_early.begin(), click, is_for_text), click);
    }
    release_keys();
}

void px_awaited_work::release_keys()
{
    std::erase(g_awaited, work.get());
    px_set_timeout(deliver_early_input, 0);
}

bool px_is_work_awaited(const px_input_client* text)
{
    return text && std::ranges::any_of(g_awaited, [=](auto* work) { return work->text.lock().get() == text; });
}

void take_input(GdkEvent* event)
{
    // A window gets the focus at once, since keys wait for that, and has it until the last key that was meant for it.
    const bool is_focused = event->type == GDK_FOCUS_CHANGE && event->focus_change.in;
    const auto is_its_loss = [=](const early_input& early) {
        return early.event && early.event->type == GDK_FOCUS_CHANGE && early.event->any.window == event->any.window;
    };
    if (is_focused && std::erase_if(g_early, is_its_loss) > 0)
        if (px_window_t* const window = window_of(event->any.window))
            window->focused = false; // so that it hears of the focus
    if (is_focused || work_hold::active())
        return deliver_to_gtk(event);
    take({ event_ptr(gdk_event_copy(event)), nullptr });
}

void run_after_early_input(std::function<void()> request)
{
    take({ nullptr, std::move(request) });
}

void deliver_early_input()
{
    while (!work_hold::active())
    {
        follow_next_window();
        const auto place = next_in_turn();
        if (place == g_early.end())
            return;
        const early_input next = std::move(*place);
        g_early.erase(place);
        if (next.request)
            px_set_timeout(next.request, 0);
        else
            deliver(next.event.get());
    }
}

void drop_keys_for_busy_texts()
{
    std::erase_if(g_early, [](const early_input& early) {
        return early.event && is_key(*early.event) && is_busy(text_in(window_for(*early.event)));
    });
}

void hold_keys_for_a_turn()
{
    g_keys_with_work_left++;
    px_set_timeout([] { g_keys_with_work_left--; }, 0);
}

bool has_early_press()
{
    return std::ranges::any_of(g_early, [](const early_input& i) { return i.event && i.event->type == GDK_KEY_PRESS; });
}

void await_focus(GtkWindow* window, px_window_t* opener)
{
    // What waits for a text there stays, if no key has opened this one.
    g_opener = g_current_event || g_keys_with_work_left > 0 ? opener : nullptr;
    // Once a window is on the screen, the focus does not take long.
    const auto on_map = +[](GtkWindow* mapped, GdkEvent*, void*) -> gboolean {
        if (mapped == g_next_window)
            await_focus(mapped, focus_patience_ms);
        return false;
    };
    const auto on_active = +[](GtkWindow*, GParamSpec*, void*) {
        follow_next_window(); // now, since keys may be held back until it has lost the focus again
        deliver_early_input();
    };
    g_signal_handlers_disconnect_matched(window, G_SIGNAL_MATCH_DATA, 0, 0, nullptr, nullptr, &g_next_window);
    g_signal_connect(window, "map-event", G_CALLBACK(on_map), &g_next_window);
    g_signal_connect(window, "notify::is-active", G_CALLBACK(on_active), &g_next_window);
    await_focus(window, gtk_widget_get_mapped(GTK_WIDGET(window)) ? focus_patience_ms : window_patience_ms);
}

px_window_t* window_awaiting_focus()
{
    return g_next_window ? window_of(gtk_widget_get_window(GTK_WIDGET(g_next_window))) : nullptr;
}

void pass_focus_on(GtkWindow* closing, GtkWindow* next)
{
    GdkDisplay* display = gdk_display_get_default();
    follow_next_window();
    const bool has_keys = g_next_window ? closing == g_next_window : has_focus_of_server(closing);
    // Null for one that has yet to be shown.
    if (GdkWindow* native = next ? gtk_widget_get_window(GTK_WIDGET(next)) : nullptr; has_keys && native)
    {
        gdk_x11_display_error_trap_push(display); // it need not be in sight
        XSetInputFocus(gdk_x11_display_get_xdisplay(display), gdk_x11_window_get_xid(native), RevertToParent,
                       gdk_x11_get_server_time(native));
        gdk_x11_display_error_trap_pop_ignored(display);
        await_focus(next);
    }
    const auto is_for_nobody = [=](const event_ptr& event) {
        return has_keys && !next && event && is_key(*event) && !window_of(event->any.window);
    };
    std::erase_if(g_early, [=](const early_input& early) { return is_for_nobody(early.event); });
    // Until the server has moved the focus, it sends keys to the window that closes. GDK drops them with that, unless
    // it has read them before.
    for (const event_ptr& event : take_events_so_far(display))
        if (!is_for_nobody(event))
            gdk_display_put_event(display, event.get());
}
