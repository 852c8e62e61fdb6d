// People type ahead. Keys wait here, in one line with the clicks, the loss of their window's focus and the requests to
// close or to quit behind them, until the last one has had all its effect, and whoever they are meant for has the focus
// and can take them.
#pragma once

#include "px/gtk/native_window.h"

#include <functional>

// Of the keyboard or the pointer, of the focus, or to close a window. Delivers it, now or in its turn.
void take_input(GdkEvent* event);
// The same for a request to quit.
void run_after_early_input(std::function<void()> request);
// Delivers what can be. For every moment at which that may be so.
void deliver_early_input();
// After a step that may leave the rest of its work to a later turn of the loop.
void hold_keys_for_a_turn();
// A question opens. What waits for a text would answer it.
void drop_keys_for_busy_texts();
// Whether a press of a key is among them.
bool has_early_press();

// The window has asked for the focus. Until it has that, keys still reach the one before it. Those that are typed in
// the opener are for the new window.
void await_focus(GtkWindow* window, px_window_t* opener = nullptr);
// Null for none, and for a dialog.
px_window_t* window_awaiting_focus();
// For a window or dialog that is about to close. If it has the focus, or is about to get it, that goes straight to the
// next one, and the keys that are on their way go with it; while a window manager makes up its mind they would be lost.
// When there is no next one, they were typed for another program, and no window gets them.
void pass_focus_on(GtkWindow* closing, GtkWindow* next);
