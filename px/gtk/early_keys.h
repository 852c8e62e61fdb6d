// People type ahead. A key waits here, behind those before it, until whoever it is meant for can take it: until the
// last key has had all its effect, a new window has the focus, and the text has been read.
#pragma once

#include "px/gtk/native_window.h"

// Delivers the key, now or later.
void take_key(GdkEvent* event);
// Delivers those whose time has come. For every moment at which that may be so.
void deliver_early_keys();
// Whether a press is among them.
bool has_early_press();

// The window has asked for the focus. Until it has that, keys still reach the one before it.
void await_focus(GtkWindow* window);
// Enter has been pressed in a file dialog, which takes a while to close.
void await_end_of_file_dialog(GtkWindow* parent);
// For a window that is about to close. If it has the focus, that goes straight to the other one, and the keys that are
// on their way go with it; while a window manager makes up its mind they would be lost.
void pass_focus_on(GtkWindow* closing, GtkWindow* next);
