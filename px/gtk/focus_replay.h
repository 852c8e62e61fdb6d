// What somebody has done in a window before a question could open may have to be delivered when the focus has long gone
// on. Then the news of the focus is told once more, as it was at that time.
#pragma once

#include "px/gtk/event_gate.h"

#include <vector>

struct px_window_t;

event_ptr focus_gain(px_window_t* window);
// Of the changes of the focus, the events have only those that bring it. The losses are added, and an event of type
// GDK_NOTHING at the end, at which end_replay is due.
std::vector<event_ptr> replay_of(std::vector<event_ptr> events);
// Tells each window whether it has the focus now.
void end_replay();
