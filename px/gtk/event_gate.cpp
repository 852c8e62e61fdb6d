#include "px/gtk/event_gate.h"

#include "px/gtk/click_count.h"
#include "px/gtk/early_keys.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <gtk/gtk.h>

#include <deque>
#include <utility>

const GdkEvent* g_current_event = nullptr;

namespace
{

int g_event_holds = 0;
auto& g_held_events = *new std::deque<event_ptr>;

bool is_pointer(GdkEventType type)
{
    return type == GDK_BUTTON_PRESS || type == GDK_2BUTTON_PRESS || type == GDK_3BUTTON_PRESS ||
           type == GDK_BUTTON_RELEASE || type == GDK_MOTION_NOTIFY || type == GDK_SCROLL;
}

// What a hold is waiting for comes with these.
bool is_data_transfer(GdkEventType type)
{
    return type == GDK_SELECTION_NOTIFY || type == GDK_SELECTION_REQUEST || type == GDK_SELECTION_CLEAR ||
           type == GDK_PROPERTY_NOTIFY || type == GDK_OWNER_CHANGE;
}

// Input goes before GTK's frames, so a held key with a slow command would never let one through.
void paint_overdue_frame()
{
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS // nothing else paints outside the frame clock
        if (run_overdue_pre_sleep()) gdk_window_process_all_updates();
    G_GNUC_END_IGNORE_DEPRECATIONS
}

void dispatch(GdkEvent* event)
{
    const bool waits_in_line = is_input(*event) || event->type == GDK_DELETE || event->type == GDK_FOCUS_CHANGE;
    waits_in_line ? take_input(event) : deliver_to_gtk(event);
}

// One work item for each event: those do not run during a hold, but do run when an event opens a dialog.
void release_one_event()
{
    const event_ptr event = std::move(g_held_events.front());
    g_held_events.pop_front();
    if (event->type == GDK_EXPOSE) // painting has to be part of a frame
        gdk_window_invalidate_region(event->expose.window, event->expose.region, true);
    else
        dispatch(event.get());
}

void on_event(GdkEvent* event, gpointer)
{
    const bool must_wait = g_event_holds > 0 || (!g_held_events.empty() && event->type != GDK_EXPOSE);
    if (!must_wait || is_data_transfer(event->type))
        return dispatch(event);
    g_held_events.emplace_back(gdk_event_copy(event));
    px_set_timeout(release_one_event, 0);
}

} // namespace

void install_event_gate()
{
    gdk_event_handler_set(on_event, nullptr, nullptr);
}

bool is_input(const GdkEvent& event)
{
    return is_key(event) || is_pointer(event.type);
}

void deliver_to_gtk(GdkEvent* event)
{
    if (event->type == GDK_BUTTON_PRESS && !count_press(event->button))
        return;
    if (is_input(*event))
    {
        paint_overdue_frame();
        request_pre_sleep(); // the wait for the next frame counts from here
    }
    const GdkEvent* outer = std::exchange(g_current_event, is_input(*event) ? event : nullptr);
    gtk_main_do_event(event);
    g_current_event = outer;
    if (event->type == GDK_KEY_PRESS && !work_hold::active())
        guarded(g_window_hooks.show_typing);
    request_pre_sleep();
}

event_hold::event_hold()
{
    g_event_holds++;
}

event_hold::~event_hold()
{
    g_event_holds--;
}
