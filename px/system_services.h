// Other programs of the desktop, and the user's preferences there. Main thread only.
#pragma once

#include "px/geometry.h"

// What the desktop's panels leave of the main screen.
rect px_work_area();

// Copies with the rights of the administrator, for which the desktop asks the user. True when the copy is complete.
// Meanwhile the windows take no input and no work item runs.
[[nodiscard]] bool px_administrator_copy_file(const char* source, const char* destination);

// None of these three waits; a failure is logged.
void px_open_url(const char* url);
// Shows the folder in the file manager, with the file selected unless that is null or empty.
void px_open_dir(const char* folder, const char* file);
// Starts the program at the path, without arguments and without a shell.
void px_exec(const char* path);

// The period in seconds, as it was when first asked for; 0 for a caret that does not blink.
double px_caret_blink_time();
// How far the pointer of a press may go, in points to either side, before that begins to drag something.
int px_drag_threshold();
// Whether a click in a scroll track moves by a page rather than to the spot.
bool px_scroll_by_pages();
bool px_use_overlay_scroll_bars();
// Sets the one function that hears when that preference changes; null for none.
void px_watch_overlay_scroll_bars(void (*callback)(void*), void* argument);
