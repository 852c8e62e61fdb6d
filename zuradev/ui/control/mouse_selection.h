#pragma once

#include "zuradev/ui/control/selection_drag.h"

// Begins what a press is for, which depends on what lies under the pointer and on the keys that are held. It acts at
// once, and then hands the control's window a drag.
void drag_select(zuradev_text_control& control, const selection_press& press);

// What a click on plain text does: one caret at the point of the window, and the focus.
void place_caret(zuradev_text_control& control, point in_window);
