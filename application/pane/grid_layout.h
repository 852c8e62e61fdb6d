#pragma once

#include "px/geometry.h"
#include "ui/settings/value.h"

// Where the groups of a window lie: lines at fractions of its width and height, and for each group a cell whose four
// numbers are indexes of lines.
struct grid_layout
{
    void write_to_value(value_map* out) const;
    // False, and no change, unless "cols", "rows" and "cells" make a layout with at least one cell.
    bool read_from_value(const value_map& in);

    std::vector<double> cols = { 0.0, 1.0 };
    std::vector<double> rows = { 0.0, 1.0 };
    std::vector<recti> cells = { recti{ 0, 0, 1, 1 } };
};
