// What lies under the pointer, which is given in window coordinates.
#pragma once

#include "px/geometry.h"

class zuradev_text_control;

// A letter that is selected, so not the space around the text.
bool is_on_selected_letter(const zuradev_text_control& control, point pointer);

// What people take for the selection: also the space behind a line whose end is selected, and everywhere when all is.
bool is_over_selection(const zuradev_text_control& control, point pointer);
