#pragma once

#include "ui/table/table_row.h"

// A row that the user has lifted out of a list in order to move it.
struct row_drag
{
    // Where another row stands meanwhile: those between the row and its drop row make room.
    int place_of(int other) const
    {
        const bool makes_room = drop_row <= row ? drop_row <= other : drop_row < other;
        return other - (other > row) + makes_room;
    }

    void rows_inserted(int first, int count)
    {
        for (int* r : { &row, &drop_row })
            if (*r >= first)
                *r += count;
    }

    // Called only for other rows, since the drag ends when its own row goes.
    void rows_erased(int first, int count)
    {
        for (int* r : { &row, &drop_row })
            *r -= std::clamp(*r - first, 0, count);
    }

    int row;
    int drop_row;         // its number if it were let go now; negative above the list
    SP<table_row> lifted; // a child of the list, but in none of its slots
    point grab_offset;
};
