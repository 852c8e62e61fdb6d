#include "px/gtk/early_keys.h"

#include "base/clock.h"
#include "px/awaited_work.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/file_dialog.h"
#include "px/gtk/focus_replay.h"
#include "px/gtk/kept_typing.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/question_keys.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>

#include <deque>
#include <utility>

namespace
{

constexpr int focus_patience_ms = 500, window_patience_ms = 5000;
constexpr int typing_patience_ms = 10'000;
// Whoever types ahead does not pause for so long.
constexpr uint32_t pause_ms = 1000;

// Never destroyed, like the windows.
auto& g_early_input = *new std::deque<event_ptr>;
// The window that is about to get the focus.
GtkWindow* g_next_window = nullptr;
int64_t g_focus_deadline = 0;
// A command may leave the rest of its work to a later turn of the loop, as those of the command palette do. There may
// be several: one that asks a question goes on after the key that answers it.
int g_keys_with_work_left = 0;

// To close or to quit, after what was typed before.
struct waiting_request
{
    std::function<void()> run;
    int64_t deadline;
};
auto& g_requests = *new std::deque<waiting_request>;

void await_typing(std::function<void()> request)
{
    g_requests.push_back({ std::move(request), time_now_milliseconds() + typing_patience_ms });
    px_set_timeout(deliver_early_keys, typing_patience_ms);
}

void run_due_requests()
{
    const bool all_is_typed = !has_early_press() && !is_typing_waiting() && !is_work_awaited();
    // A disk that does not answer may hold up the keys for good, but a slow command or search does not.
    const int64_t given_up = g_keys_with_work_left > 0 || is_work_awaited() ? 0 : time_now_milliseconds();
    while (!g_requests.empty() && (all_is_typed || g_requests.front().deadline <= given_up))
    {
        px_set_timeout(std::move(g_requests.front().run), 0);
        g_requests.pop_front();
    }
}

bool must_wait_for_focus()
{
    // After slow work the news of the focus may be waiting too.
    if (g_next_window && !gtk_window_is_active(g_next_window) &&
        (time_now_milliseconds() < g_focus_deadline || gdk_events_pending()))
        return true;
    // Another program may have got the focus. What was typed before is for the new window all the same.
    px_window_t* const next = window_awaiting_focus();
    if (next && std::ranges::none_of(open_windows(), [](const window_share& w) { return w->focused; }))
        make_current_window(next);
    g_clear_weak_pointer(&g_next_window);
    return false;
}

bool is_focus_change(const event_ptr& event)
{
    return event->type == GDK_FOCUS_CHANGE;
}

bool brings_focus(const GdkEvent& event)
{
    return event.type == GDK_FOCUS_CHANGE && event.focus_change.in;
}

bool must_wait()
{
    return g_keys_with_work_left > 0 || must_wait_for_focus() || is_file_dialog_busy();
}

uint32_t pause_before(const GdkEventKey& key)
{
    static uint32_t last_press = 0;
    if (key.type != GDK_KEY_PRESS || key.is_modifier)
        return 0;
    return key.time - std::exchange(last_press, key.time);
}

// The window that had the focus when the key was pressed may have closed, or have opened the one that has it now.
void address_to_current_window(GdkEventKey* key)
{
    if (px_window_t* window = get_current_window())
        g_set_object(&key->window, gtk_widget_get_window(GTK_WIDGET(window->toplevel)));
}

void deliver_to_focus(GdkEvent* key)
{
    address_to_current_window(&key->key);
    deliver_to_gtk(key);
    if (key->type == GDK_KEY_PRESS)
        hold_keys_for_a_turn();
}

// Whoever leaves a text that may never be read waits for what was typed for it before, but not for ever.
void leave_unread_in_time(px_input_client* text)
{
    px_run_after_typing([text = text->lifetime()] {
        px_input_client* unread = text.lock().get();
        if (unread && unread == text_in_front() && !unread->takes_keys())
            give_up_waiting(unread, &g_early_input);
    });
}

bool stops_work(const GdkEvent& key)
{
    return key.type == GDK_KEY_PRESS && key.key.keyval == GDK_KEY_Escape && stop_awaited_work(text_in_front());
}

bool wait_for_text(const GdkEvent& key)
{
    px_input_client* text = text_in_front();
    if (!text || is_ready_for_keys(text))
        return false;
    if (stops_work(key))
        return true;
    const bool leaves_unread = !text->takes_keys() && leads_elsewhere(text, key.key);
    if (leaves_unread && is_given_up(text))
        return false;
    keep_until_ready(text, key);
    if (leaves_unread)
        leave_unread_in_time(text);
    return true;
}

void deliver_key(GdkEvent* key)
{
    const bool types = key->type == GDK_KEY_PRESS && !key->key.is_modifier;
    if (types && (question_keys::keep_from_question(key) || wait_for_text(*key)))
        return;
    deliver_to_focus(key);
}

void deliver(GdkEvent* event)
{
    if (is_key(*event))
        return deliver_key(event);
    if (event->type == GDK_NOTHING)
        return end_replay();
    if (event->type == GDK_BUTTON_PRESS)
        question_keys::take_click(event->button);
    deliver_to_gtk(event);
    const px_window_t* entered = brings_focus(*event) ? window_of(event->any.window) : nullptr;
    if (entered && modal_dialog::is_one_open() && has_focus_of_server(entered->toplevel)) // or the news is old
    {
        question_keys::follow_focus(event->focus_change);
        modal_dialog::follow_focus(entered->toplevel);
    }
}

event_ptr take_out(std::deque<event_ptr>::iterator place)
{
    if (place == g_early_input.end())
        return nullptr;
    event_ptr event = std::move(*place);
    g_early_input.erase(place);
    return event;
}

// The click would end a search, and what was typed for its outcome with it.
bool waits_for_work(const GdkEvent& event)
{
    const px_input_client* text = text_in_front();
    return event.type == GDK_BUTTON_PRESS && px_is_work_awaited(text) && px_has_typing_waiting(text);
}

// Null when all that are left have to wait.
event_ptr take_next_event()
{
    // Keys wait for the window that the editor has opened, and so the news of the focus cannot wait for the keys.
    if (must_wait_for_focus())
        return take_out(std::ranges::find_if(g_early_input, is_focus_change));
    // What an answer closes is to be gone by then.
    if (must_wait())
        return nullptr;
    return_typing(&g_early_input);
    const bool next_waits = !g_early_input.empty() && waits_for_work(*g_early_input.front());
    return next_waits ? nullptr : take_out(g_early_input.begin());
}

// Nobody is to be locked into a text that takes long to read. But what has been typed for it comes first.
bool leaves_unread_text(const GdkEventKey& key)
{
    px_input_client* text = text_in_front();
    return text && !text->takes_keys() && !px_has_typing_waiting(text) && leads_elsewhere(text, key);
}

void await_focus(GtkWindow* window, int patience_ms)
{
    g_set_weak_pointer(&g_next_window, window);
    g_focus_deadline = time_now_milliseconds() + patience_ms;
    px_set_timeout(deliver_early_keys, patience_ms);
}

std::vector<event_ptr> take_events_so_far(GdkDisplay* display)
{
    gdk_display_sync(display);
    std::vector<event_ptr> events;
    while (event_ptr event{ gdk_display_get_event(display) })
        events.push_back(std::move(event));
    return events;
}

// The first click in one of the windows, or another one that has got the focus. While that is on its way to where the
// editor has sent it, nobody has turned there.
auto find_turn(bool is_focus_on_its_way)
{
    const px_window_t* const here = get_current_window();
    const auto arrives = [=](const event_ptr& e) { return brings_focus(*e) && window_of(e->any.window) == here; };
    const auto turns = [=](const event_ptr& e) {
        return window_of(e->any.window) && (e->type == GDK_BUTTON_PRESS || (brings_focus(*e) && !arrives(e)));
    };
    const auto begin = is_focus_on_its_way ? std::ranges::find_if(g_early_input, arrives) : g_early_input.begin();
    return std::find_if(begin, g_early_input.end(), turns);
}

// The button may still be down. What follows is for the question, and the click would never end.
void end_last_click(std::vector<event_ptr>* events)
{
    const auto is_button = [](const event_ptr& event) {
        return event->type == GDK_BUTTON_PRESS || event->type == GDK_BUTTON_RELEASE;
    };
    const auto last = std::ranges::find_if(*events | std::views::reverse, is_button);
    if (last == events->rend() || (*last)->type == GDK_BUTTON_RELEASE)
        return;
    event_ptr release(gdk_event_copy(last->get()));
    release->type = GDK_BUTTON_RELEASE;
    events->push_back(std::move(release));
}

} // namespace

void take_key(GdkEvent* event)
{
    deliver_early_keys();
    const bool was_typed_ahead = pause_before(event->key) < pause_ms;
    // Not behind a click that waits for the work.
    if (!must_wait() && stops_work(*event))
        return;
    if (must_wait() || !g_early_input.empty() || is_typing_due())
        g_early_input.emplace_back(gdk_event_copy(event));
    else if (!was_typed_ahead && leaves_unread_text(event->key))
        deliver_to_focus(event);
    else
        deliver_key(event);
}

void take_pointer_or_focus(GdkEvent* event)
{
    const bool moves_focus = event->type == GDK_BUTTON_PRESS || event->type == GDK_FOCUS_CHANGE;
    const bool follows_another =
        std::ranges::any_of(g_early_input, [](const event_ptr& early) { return !is_key(*early); });
    if (!follows_another && !(moves_focus && (has_early_press() || is_typing_due())) && !waits_for_work(*event))
        return deliver(event);
    g_early_input.emplace_back(gdk_event_copy(event));
    deliver_early_keys();
}

void deliver_early_keys()
{
    if (work_hold::active())
        return;
    while (const event_ptr event = take_next_event())
        deliver(event.get());
    run_due_requests();
}

void hold_keys_for_a_turn()
{
    g_keys_with_work_left++;
    px_set_timeout([] { g_keys_with_work_left--; }, 0);
}

bool has_early_press()
{
    return std::ranges::any_of(g_early_input, [](const event_ptr& key) { return key->type == GDK_KEY_PRESS; });
}

turned_input take_input_if_turned()
{
    const bool is_focus_on_its_way = must_wait_for_focus();
    GdkDisplay* display = gdk_display_get_default();
    for (event_ptr& event : take_events_so_far(display))
        if (is_input(*event) || is_focus_change(event))
            g_early_input.push_back(std::move(event));
        else
            gdk_display_put_event(display, event.get());
    const auto turn = find_turn(is_focus_on_its_way);
    if (turn == g_early_input.end())
        return {};

    turned_input input{ { std::make_move_iterator(g_early_input.begin()), std::make_move_iterator(turn) },
                        { std::make_move_iterator(turn), std::make_move_iterator(g_early_input.end()) } };
    g_early_input.clear();
    // GTK is to know at any time where the focus is.
    for (const auto* part : { &input.before, &input.since })
        for (const event_ptr& event : *part | std::views::filter(is_focus_change))
        {
            std::erase_if(g_early_input, [&](const event_ptr& e) { return e->any.window == event->any.window; });
            g_early_input.emplace_back(gdk_event_copy(event.get()));
        }
    std::erase_if(input.since, [](const event_ptr& e) { return !is_input(*e) && !brings_focus(*e); });
    end_last_click(&input.since);
    return input;
}

void run_after_early_keys(std::function<void()> request)
{
    if (has_early_press() || is_typing_waiting())
        await_typing(std::move(request));
    else
        request();
}

void px_run_after_typing(std::function<void()> request)
{
    if (is_typing_waiting() || is_work_awaited())
        await_typing(std::move(request));
    else
        request();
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

px_window_t* window_awaiting_focus()
{
    return g_next_window ? window_of(gtk_widget_get_window(GTK_WIDGET(g_next_window))) : nullptr;
}

void pass_focus_on(GtkWindow* closing, GtkWindow* next)
{
    GdkDisplay* display = gdk_display_get_default();
    const bool has_keys = must_wait_for_focus() ? closing == g_next_window : has_focus_of_server(closing);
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
        return has_keys && !next && is_key(*event) && !window_of(event->any.window);
    };
    std::erase_if(g_early_input, is_for_nobody);
    // Until the server has moved the focus, it sends keys to the window that closes. GDK drops them with that, unless
    // it has read them before.
    for (const event_ptr& event : take_events_so_far(display))
        if (!is_for_nobody(event))
            gdk_display_put_event(display, event.get());
}
