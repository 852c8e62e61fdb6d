#include "application/overlay/filter_window_state.h"

#include "ui/settings/value_conversion.h"

value to_value(const filter_window_state& state)
{
    value written = to_value(state.choices);
    set_child(written.as_map(), "width", state.width);
    set_child(written.as_map(), "height", state.height);
    return written;
}

bool from_value(const value& v, filter_window_state* state)
{
    filter_window_state read;
    if (!get_child(v, "width", &read.width) || !get_child(v, "height", &read.height) || !from_value(v, &read.choices))
        return false;
    *state = std::move(read);
    return true;
}
