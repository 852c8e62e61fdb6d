#pragma once

#include "ui/table/filter_state.h"

// What a filtered list remembers from one use to the next: the size of its window, and what was chosen in it.
struct filter_window_state
{
    double width = 0; // 0 until it has had a window of its own
    double height = 0;
    filter_state choices;
};

// {"width", "height", "selected_items"}. A value of another form leaves the state as it is.
value to_value(const filter_window_state& state);
bool from_value(const value& v, filter_window_state* state);
