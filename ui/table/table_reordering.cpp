// Moving a row of a list with the mouse.

#include "base/clock.h"
#include "base/numeric.h"
#include "ui/table/table_control.h"
#include "ui/widgets/key_frame_animation.h"

namespace
{

constexpr double shunt_time = 0.12;
constexpr int dragged_z_order = -1;

void slide(table_row* row, double from_y, double to_y)
{
    const double now = time_now_seconds();
    row->set_position({ row->bounds().x1, from_y });
    animate_position(row, axis::vertical, { { now, from_y }, { now + shunt_time, to_y } });
}

} // namespace

void table_control::begin_drag(int row, point p)
{
    if (drag || !slots.find(row) || !source().can_move_row(row))
        return;
    const SP<table_row> lifted = std::move(slots[row].shown);
    jump_to(lifted.get(), destination_bounds(lifted.get()));
    lifted->set_z_order(dragged_z_order);
    drag = { row, row, lifted, p - point{ lifted->bounds().x1, lifted->bounds().y1 } };
}

void table_control::update_drag(point p)
{
    if (!drag)
        return;
    const rect& lifted = drag->lifted->bounds();
    drag->lifted->set_position({ lifted.x1, p.y - drag->grab_offset.y });
    const int under = row_height > 0 ? truncate_to<int>((lifted.y1 + lifted.height() / 2) / row_height) : -1;
    const int drop_row = std::min(under, get_num_rows() - 1);
    if (std::exchange(drag->drop_row, drop_row) != drop_row)
        shunt_controls_for_drag();
}

void table_control::shunt_controls_for_drag()
{
    slots.for_each([&](int row, table_row* shown) {
        const double y = row_bounds(row).y1;
        if (destination_bounds(shown).y1 == y)
            return;
        if (position_animation* running = find_position_animation(shown, axis::vertical))
            running->add_key_frame(std::max(time_now_seconds() + shunt_time, running->last_time()), y);
        else
            slide(shown, shown->bounds().y1, y);
    });
}

void table_control::commit_drag()
{
    if (!drag)
        return;
    const SP<control> held = hold();
    const row_drag done = put_down_dragged_row();
    const int to = std::min(done.drop_row, get_num_rows() - 1);
    const double let_go_at = done.lifted->bounds().y1;
    const bool was_selected = is_selected(done.row);

    // In a tree a row takes along what lies below it, and so may end elsewhere.
    int row = to;
    moved_to = &row;
    const bool moved = to >= 0 && to != done.row && source().move_row(done.row, to, drop_parent(done.row, to));
    moved_to = nullptr;
    if (moved)
    {
        if (was_selected && row < get_num_rows())
            selection.add(row);
        show_selection(false);
        if (table_row* shown = slots.find(row))
            slide(shown, let_go_at, row_bounds(row).y1);
    }
    shunt_controls_for_drag();
}

// A row cannot get below itself. Dropped behind its own children, it stays at its level.
int table_control::drop_parent(int row, int drop_row)
{
    const int parent = calculate_drag_parent_row(drop_row);
    for (int above = parent; above >= row; above = source().get_row_parent(above))
        if (above == row)
            return source().get_row_parent(row);
    return parent;
}

void table_control::cancel_drag()
{
    if (!drag)
        return;
    put_down_dragged_row();
    shunt_controls_for_drag();
}

row_drag table_control::put_down_dragged_row()
{
    const row_drag done = *std::exchange(drag, std::nullopt);
    done.lifted->set_z_order(0);
    if (slots.contains(done.row))
        slots[done.row].shown = done.lifted;
    else
        remove_child(done.lifted.get());
    return done;
}

void table_control::renew_dragged_row()
{
    const SP<table_row> fresh = drag ? update_cell(drag->row, source().create_control(drag->row)) : nullptr;
    if (!fresh)
        return;
    fresh->set_bounds(drag->lifted->bounds());
    fresh->set_z_order(dragged_z_order);
    remove_child(std::exchange(drag->lifted, fresh).get());
}
