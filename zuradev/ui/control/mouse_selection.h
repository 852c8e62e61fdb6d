// The ways to select with the mouse. Each acts on a press at once, and then hands the control's window a drag.
#pragma once

#include "zuradev/ui/control/selection_drag.h"

// By characters, but a press in the gutter takes its line. In selected text it may begin to drag that instead.
void drag_select(zuradev_text_control& control, const selection_press& press);

void drag_select_lines(zuradev_text_control& control, const selection_press& press);

// In the gutter it selects everything, and on a result, such as a build's error, it opens that.
void drag_select_words(zuradev_text_control& control, selection_press press);

// A region for each row of a rectangle. Rows that are too short to reach into it are left out, unless all are.
void drag_select_columns(zuradev_text_control& control, selection_press press);
