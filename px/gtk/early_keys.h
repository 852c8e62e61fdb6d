// The line in which input waits. People type ahead of the editor, and each key is for what the keys before it lead to.
// So the event gate (px/gtk/event_gate.h) puts every key, click, loss of the focus and request to close a window into
// this line instead of handing it to GTK. A key leaves the line, for GTK, as soon as
// - the key before it has had all its effect
// - the window that is about to get the focus has it
// - the text that the key is for has been read and searched; this holds up only the window of that text.
// All else keeps its place behind the keys.
#pragma once

#include "px/gtk/native_window.h"

#include <functional>

// Puts a copy of the event in line, and delivers what can leave.
void take_input(GdkEvent* event);
// Puts a request to quit in line, behind all input so far.
void run_after_early_input(std::function<void()> request);
// Delivers what can leave. The windows call this after each work item, since that may have ended a wait.
void deliver_early_input();
// Whether the line holds a press of a key.
bool has_early_press();

// Keeps all keys in line until the main loop has run the work items that are there now: what a key or an answer has
// begun may go on in one of them.
void hold_keys_for_a_turn();
// Forgets the keys that wait for a text to be read or searched. For a question that opens, which they would answer.
void drop_keys_for_busy_texts();

// Keeps all keys in line until the window, which has asked for the focus, has it, or a while has passed. Those that are
// typed in the opener until then go to the window.
void await_focus(GtkWindow* window, px_window_t* opener = nullptr);
// The window for which the keys wait. Null when there is none, or when it is a dialog.
px_window_t* window_awaiting_focus();
// Moves the focus from a window or dialog that is about to close straight to the next one, and the keys that are on
// their way with it: while a window manager makes up its mind they would be lost. Does nothing for a window that
// neither has the focus nor is about to get it. Without a next one the keys are dropped, since they were typed for
// whatever program comes into view.
void pass_focus_on(GtkWindow* closing, GtkWindow* next);
