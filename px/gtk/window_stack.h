// What the window manager tells of the windows of all programs.
#pragma once

struct px_window_t;

// The window that somebody sees in front once this one has closed. Null when that is none of the editor's.
px_window_t* next_in_sight(px_window_t* closing);
