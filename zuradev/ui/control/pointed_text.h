// What lies under the pointer, which is given in window coordinates.
#pragma once

#include "px/geometry.h"

class zuradev_text_control;

// Whether the pointer is on a selected letter, and not on the space around the text.
bool is_on_selected_letter(const zuradev_text_control& control, point pointer);

// The same for what people take for the selection: also the space behind a selected end of a line, and everywhere when
// all is selected.
bool is_over_selection(const zuradev_text_control& control, point pointer);
