// People type ahead. A key waits here, behind those before it, until the last one has had all its effect, and whoever
// it is meant for has the focus and can take it.
#pragma once

#include "px/gtk/event_gate.h"
#include "px/gtk/native_window.h"

#include <functional>
#include <vector>

// Delivers the key, now or later.
void take_key(GdkEvent* event);
// The same for buttons, motion, scrolling and the news of the focus. Keys go where the focus was when they were
// pressed, so whatever moves it waits for those before it. Only where the editor itself has moved it do they follow.
void take_pointer_or_focus(GdkEvent* event);
// Delivers those whose time has come. For every moment at which that may be so.
void deliver_early_keys();
// After a step that may leave the rest of its work to a later turn of the loop.
void hold_keys_for_a_turn();
// Whether a press is among them.
bool has_early_press();
// For a question that is about to open: what has been done so far by somebody who has already turned to something else,
// with a click or to another window. Empty when they have stayed, since they may have answered ahead.
struct turned_input
{
    std::vector<event_ptr> before;
    std::vector<event_ptr> since;
};
turned_input take_input_if_turned();
// For a request to close or to quit: what was typed before it is still for the text, also for one that is being read.
// Runs at once when none waits.
void run_after_early_keys(std::function<void()> request);

// The window has asked for the focus. Until it has that, keys still reach the one before it.
void await_focus(GtkWindow* window);
// Null for none, and for a dialog.
px_window_t* window_awaiting_focus();
// For a window or dialog that is about to close. If it has the focus, or is about to get it, that goes straight to the
// next one, and the keys that are on their way go with it; while a window manager makes up its mind they would be lost.
// When there is no next one, they were typed for another program, and no window gets them.
void pass_focus_on(GtkWindow* closing, GtkWindow* next);
