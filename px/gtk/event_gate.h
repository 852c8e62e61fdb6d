// The one place that every event of GDK passes on its way to GTK.
#pragma once

#include "px/detail/c_ptr.h"
#include "px/gtk/run_loop.h"

#include <gdk/gdk.h>

// The key or mouse event that is being delivered, or null.
extern const GdkEvent* g_current_event;

void install_event_gate();

using event_ptr = c_ptr<GdkEvent, gdk_event_free>;

inline bool is_key(const GdkEvent& event)
{
    return event.type == GDK_KEY_PRESS || event.type == GDK_KEY_RELEASE;
}
// Whether the event comes from the keyboard or the pointer.
bool is_input(const GdkEvent& event);

// Hands GTK an event whose turn has come.
void deliver_to_gtk(GdkEvent* event);

// Made for a short wait for another program's data, in the middle of a command. While one lives, a nested loop runs no
// work item and nothing is painted; keys, clicks and all other events wait, and are delivered afterwards, in order.
class event_hold
{
public:
    event_hold();
    ~event_hold();

private:
    work_hold work;
};
