#pragma once

#include "px/gtk/native_window.h"

// Offers a key to the window's handler, then to the input method, then to the editing commands; while text is being
// composed the input method comes first. A shortcut discards a dead key that waits for its letter. False leaves the key
// to GTK, for the menu bar.
bool handle_key_event(px_window_t* window, GdkEventKey* event);
