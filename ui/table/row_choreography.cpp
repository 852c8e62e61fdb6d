#include "ui/table/row_choreography.h"

#include "ui/table/table_row.h"
#include "ui/widgets/key_frame_animation.h"

namespace
{

constexpr double step_time = 0.1;
constexpr double expansion_time = 0.15;

// When the first movement of a change ends.
double first_end(const row_choreography& c)
{
    return c.start_time + (c.style == row_choreography::style_t::expansion ? expansion_time : step_time);
}

void move_first(const row_choreography& c, table_row* row, axis along, double from, double to)
{
    animate_position(row, along, { { c.start_time, from }, { first_end(c), to } });
}

// In the ordinary style, after the first movement.
void move_second(const row_choreography& c, table_row* row, axis along, double from, double to)
{
    if (c.style == row_choreography::style_t::expansion)
        return move_first(c, row, along, from, to);
    animate_position(row, along, { { c.start_time, from }, { first_end(c), from }, { first_end(c) + step_time, to } });
}

} // namespace

void row_choreography::appear(table_row* row) const
{
    const double y = row->bounds().y1;
    if (style == style_t::expansion)
    {
        row->set_clip_top(parent_bottom);
        return rise(row, y - descendants_height);
    }
    row->set_position({ table_size.x, y });
    move_second(*this, row, axis::horizontal, table_size.x, 0);
}

void row_choreography::rise(table_row* row, double from_y) const
{
    move_second(*this, row, axis::vertical, from_y, destination_bounds(row).y1);
    row->set_position({ row->bounds().x1, from_y });
}

void row_choreography::move(table_row* row, double to_y) const
{
    const double destination = destination_bounds(row).y1;
    if (destination > to_y)
        move_second(*this, row, axis::vertical, row->bounds().y1, to_y);
    else if (destination < to_y)
        move_first(*this, row, axis::vertical, row->bounds().y1, to_y);
}

void row_choreography::disappear(table_row* row) const
{
    const rect& r = row->bounds();
    row->leave_at(first_end(*this));
    if (style == style_t::ordinary)
        return move_first(*this, row, axis::horizontal, r.x1, r.x1 + table_size.x);
    row->set_clip_top(parent_bottom);
    move_first(*this, row, axis::vertical, r.y1, r.y1 - descendants_height);
}

void row_choreography::push_out(table_row* row) const
{
    row->leave_at(first_end(*this));
    move_first(*this, row, axis::vertical, row->bounds().y1, row->bounds().y1 + table_size.y);
}
