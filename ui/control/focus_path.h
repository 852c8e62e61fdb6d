// The way that keys take through a window's controls, also while the window does not have the focus itself.
#pragma once

class control;

// Whether each control from the root to this one is the focused child of the one above it.
bool is_on_focus_path(const control* c);

// The last control of the way, which may be the root itself.
control* innermost_focused(control* root);
