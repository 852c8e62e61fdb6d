#include "application/pane/grid_layout.h"

#include "base/log.h"
#include "ui/settings/value_conversion.h"

namespace
{

bool read_lines(const value_map& in, const char* key, std::vector<double>* lines)
{
    return get_child(in, key, lines) && std::ranges::all_of(*lines, [](double line) { return std::isfinite(line); });
}

bool names_line(int index, const std::vector<double>& lines)
{
    return index >= 0 && size_t(index) < lines.size();
}

} // namespace

void grid_layout::write_to_value(value_map* out) const
{
    set_child(*out, "cols", cols);
    set_child(*out, "rows", rows);
    set_child(*out, "cells", cells);
}

bool grid_layout::read_from_value(const value_map& in)
{
    grid_layout read{ {}, {}, {} };
    if (!read_lines(in, "cols", &read.cols) || !read_lines(in, "rows", &read.rows) ||
        !get_child(in, "cells", &read.cells) || read.cells.empty())
        return false;

    for (const recti& cell : read.cells)
        if (!names_line(cell.x1, read.cols) || !names_line(cell.x2, read.cols) || !names_line(cell.y1, read.rows) ||
            !names_line(cell.y2, read.rows))
        {
            log_helper() << "invalid cell: " << cell;
            return false;
        }
    *this = std::move(read);
    return true;
}
