#include "px/gtk/focus_replay.h"

#include "px/gtk/native_window.h"

#include <utility>

namespace
{

event_ptr focus_change(px_window_t* window, bool gains)
{
    event_ptr change(gdk_event_new(GDK_FOCUS_CHANGE));
    gdk_event_set_device(change.get(), gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
    change->focus_change.in = gains;
    g_set_object(&change->any.window, gtk_widget_get_window(GTK_WIDGET(window->toplevel)));
    return change;
}

} // namespace

event_ptr focus_gain(px_window_t* window)
{
    return focus_change(window, true);
}

std::vector<event_ptr> replay_of(std::vector<event_ptr> events)
{
    std::vector<event_ptr> all;
    px_window_t* focused = get_current_window();
    for (event_ptr& event : events)
    {
        px_window_t* const next = event->type == GDK_FOCUS_CHANGE ? window_of(event->any.window) : focused;
        if (focused && next != focused)
            all.push_back(focus_change(focused, false));
        focused = next;
        all.push_back(std::move(event));
    }
    if (!all.empty())
        all.emplace_back(gdk_event_new(GDK_NOTHING));
    return all;
}

void end_replay()
{
    for (const bool gains : { false, true })
        for (const window_share& window : open_windows())
            if (!window->closed && window->focused != gains && has_focus_of_server(window->toplevel) == gains)
                deliver_to_gtk(focus_change(window.get(), gains).get());
}
