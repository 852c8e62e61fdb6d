// The two methods of Window with which a plugin asks the user. Both return before the answer, and a callback that is
// false, such as None, is left out.
#pragma once

#include "application/plugins/conversions.h"
#include "application/window/edit_window.h"

constexpr unsigned MONOSPACE_FONT = 1;

// An item is a str, or a list of them for a row of several lines. on_select gets the index of the choice, or -1.
void show_quick_panel(edit_window& window, const bp::list& items, const bp::object& on_select, unsigned flags,
                      int selected_index);

// Answers the view of the field; null while the field is being edited, which keeps its question then.
SP<TextBufferView> show_input_panel(edit_window& window, const wide_text& caption, const wide_text& initial_text,
                                    const bp::object& on_done, const bp::object& on_change,
                                    const bp::object& on_cancel);
