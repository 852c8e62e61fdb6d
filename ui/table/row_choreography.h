#pragma once

#include "px/geometry.h"

class table_row;

// How the rows of a list come, go and make room in an animated change. Each movement starts from where the row stands.
struct row_choreography
{
    enum class style_t
    {
        ordinary,  // rows slide in and out at the right; they wait until there is room, and the gap closes after them
        expansion, // rows slide out from under their parent and back, and all move at once
    };

    // A new row, which stands in its place.
    void appear(table_row* row) const;
    // A row that comes into view from below, at from_y, because others have gone.
    void rise(table_row* row, double from_y) const;
    void move(table_row* row, double to_y) const;
    // These two remove the row from the list in the end.
    void disappear(table_row* row) const;
    void push_out(table_row* row) const;

    style_t style = style_t::ordinary;
    double start_time = 0;
    point table_size;
    // Of an expansion: the lower edge of the parent row, and the height of the rows that slide.
    double parent_bottom = 0;
    double descendants_height = 0;
};
