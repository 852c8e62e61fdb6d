// What the rest of the backend needs to know of the program as a whole.
#pragma once

#include <string>

// The name that px_init was given.
extern std::string g_app_name;

// True while the program starts, or handles a command line, with "--background": no window may take the focus.
bool background_requested();

// Leaves what has been copied with the desktop's clipboard manager, if there is one, so that it outlives the program.
void store_clipboard();
