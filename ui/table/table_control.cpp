#include "ui/table/table_control.h"

#include "base/clock.h"
#include "base/numeric.h"
#include "px/event.h"
#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/table/table_commands.h"
#include "ui/widgets/key_frame_animation.h"

#include <climits>

namespace
{

// Bounds against the numbers of an absurd theme.
constexpr double min_row_height = 1;
constexpr double max_row_height = 1e4;
constexpr int max_loaded_rows = 4096;

property_map create_meta_class()
{
    using self = table_control;
    property_map map = create_property_map();
    add_property<self>(&map, "row_padding", &self::get_row_padding, &self::set_row_padding);
    add_property<self>(&map, "indent_offset", &self::get_indent_offset, &self::set_indent_offset);
    add_property<self>(&map, "dark_content", &self::get_dark_content, &self::set_dark_content);
    return map;
}

} // namespace

table_control::table_control(table_data_source* rows, const char* theme_class, const char* row_theme_class, bool defer)
    : row_theme_class(row_theme_class)
{
    set_theme_class_name(theme_class);
    if (rows)
        rows->set_subscriber(this);
    if (!defer)
        load_rows();
}

table_control::~table_control() = default;

const meta_class* table_control::class_get_class()
{
    static const meta_class meta("table_control", create_meta_class(), themed_control::class_get_class());
    return &meta;
}

int table_control::row_at_control_position(double y) const
{
    const int row = row_height > 0 ? truncate_to<int>(y / row_height) : -1;
    return row >= 0 && row < get_num_rows() ? row : -1;
}

control_size table_control::calculate_size()
{
    return { .preferred = { widest_row_width, get_num_rows() * row_height } };
}

// A row's text has changed, or its font, which the theme may do at any time.
void table_control::on_child_size_dirty(control* child)
{
    auto* const shown = static_cast<table_row*>(child);
    const int row = row_for_control(shown);
    if (row < 0)
        return;
    const point noted = shown->noted_size;
    note_width(row, shown);
    if (shown->noted_size.y != noted.y)
        calculate_row_bounds();
    else if (shown->noted_size.x != noted.x)
        load_rows();
}

bool table_control::handle_event(const px_event_t* event)
{
    if (event->type == px_event_type::mouse_button && event->mouse_button.button == px_button_t::left &&
        event->mouse_button.action != px_button_action_t::released)
    {
        acquire_input_focus();
        return true;
    }
    return (handler && handler->on_event(translate_row(get_selected_row()), event)) ||
           themed_control::handle_event(event);
}

void table_control::create_commands(command_list* commands)
{
    add_table_commands(this, commands);
}

// The selection.

void table_control::select_row(int row, unsigned flags)
{
    const SP<control> held = hold();
    if (!can_select(row))
        return;
    const row_selection::outcome outcome = selection.select(row, flags, get_num_rows());
    if (outcome == row_selection::outcome::selected_already)
        return;
    show_selection(!(flags & select_flag_no_animation));
    if (outcome == row_selection::outcome::nothing_to_extend)
    {
        if (handler && (flags & select_flag_clear))
            handler->on_row_selected(-1);
        return;
    }

    if (flags & select_flag_reveal)
        scroll_to_show_row(row);
    if (handler && !(flags & select_flag_no_notify))
        handler->on_row_selected(translate_row(get_selected_row()));
    if (flags & select_flag_make_primary)
        selection.make_primary_if_selected(row);
}

void table_control::show_selection(bool animate)
{
    slots.for_each([&](int row, table_row* shown) { shown->set_selected(is_selected(row), animate); });
    if (drag)
        drag->lifted->set_selected(is_selected(drag->row), animate);
}

int table_control::get_selected_row() const
{
    return std::min(selection.leading_row(), get_num_rows() - 1);
}

void table_control::scroll_to_show_row(int row)
{
    if (scroll_area && row_height > 0 && row >= 0 && row < get_num_rows() && viewport.height() >= row_height)
        scroll_area->reveal(rect{ viewport.x1, row * row_height, viewport.x1, (row + 1) * row_height }, true);
}

// -1 when the rows end first.
int table_control::find_selectable_row(int from, int step) const
{
    for (int row = from; row >= 0 && row < get_num_rows(); row += step)
        if (can_select(row))
            return row;
    return -1;
}

void table_control::go_to_row(int row)
{
    if (row >= 0)
        select_row(row, select_flags_go_to);
}

void table_control::move_by_lines(bool forward)
{
    const int step = forward ? 1 : -1;
    go_to_row(find_selectable_row(get_selected_row() + step, step));
}

void table_control::move_by_pages(bool forward)
{
    if (row_height == 0)
        return;
    const int page = truncate_to<short>(viewport.height() / row_height) * (forward ? 1 : -1);
    const int row = find_selectable_row(std::max(0, std::min(get_selected_row() + page, get_num_rows() - 1)), 1);
    if (row >= 0 && scroll_area)
        scroll_area->scroll_by({ 0, page * row_height }, true);
    go_to_row(row);
}

void table_control::move_to_begin()
{
    go_to_row(find_selectable_row(0, 1));
}

void table_control::move_to_end()
{
    go_to_row(find_selectable_row(get_num_rows() - 1, -1));
}

// What the theme sets.

void table_control::set_row_padding(rect padding)
{
    if (std::exchange(row_padding, padding) != padding)
        calculate_row_bounds();
}

void table_control::set_indent_offset(double offset)
{
    if (std::exchange(indent_offset, offset) != offset)
        calculate_row_bounds();
}

void table_control::set_dark_content(bool dark)
{
    if (std::exchange(dark_content, dark) != dark && scroll_area)
        scroll_area->on_background_color_changed();
}

// Changes of the source.

void table_control::begin_update()
{
    if (update_depth++ == 0)
        choreography.start_time = time_now_seconds();
}

void table_control::end_update()
{
    if (--update_depth > 0)
        return;
    load_rows();
    reset_animation_style();
}

void table_control::rows_inserted(int first, int count, bool animate)
{
    if (count < 1)
        return;
    begin_update();
    if (moved_to)
        *std::exchange(moved_to, nullptr) = first;
    pending.animated |= animate;
    pending.size_dirty = true;
    pending.positions_dirty |= first < slots.end();
    if (first <= slots.first())
        pending.shift += count;

    for (const SP<table_row>& row : slots.rows_inserted(first, count, animate))
        if (animate && is_animation_on())
            choreography.push_out(row.get());
        else
            remove_child(row.get());

    selection.rows_inserted(first, count);
    if (drag)
        drag->rows_inserted(first, count);
    if (widest_row >= first)
        widest_row += count;
    if (tracked_row >= first)
        move_tracked_row(tracked_row + count);
    end_update();
}

void table_control::rows_erased(int first, int count, bool animate)
{
    if (count < 1)
        return;
    const int end = first + count;
    begin_update();
    pending.animated |= animate;
    pending.size_dirty = true;
    pending.positions_dirty |= first < slots.end();
    pending.shift -= std::clamp(slots.first() - first, 0, count);

    if (drag && drag->row >= first && drag->row < end)
    {
        put_down_dragged_row();
        pending.positions_dirty = true;
    }
    for (const SP<table_row>& row : slots.rows_erased(first, count))
        if (animate && is_animation_on())
            choreography.disappear(row.get());
        else
            remove_child(row.get());

    selection.rows_erased(first, count);
    if (drag)
        drag->rows_erased(first, count);

    const auto number_now = [=](int row) { return row < end ? -1 : row - count; };
    if (widest_row >= first && (widest_row = number_now(widest_row)) < 0)
        forget_widest_row();
    if (tracked_row >= first)
        move_tracked_row(number_now(tracked_row));
    end_update();
}

void table_control::rows_updated(int first, int count)
{
    if (count < 1)
        return;
    begin_update();
    drop_rows(slots.rows_updated(first, count));
    pending.dragged_row_updated |= drag && drag->row >= first && drag->row < first + count;
    end_update();
}

bool table_control::is_animation_on() const
{
    return animate_updates && g_animation_enabled && get_window();
}

void table_control::set_update_animation_style(animation_style style, int row)
{
    animation_row = row;
    choreography.style = style;
    choreography.parent_bottom = (row + 1) * row_height;
    choreography.descendants_height = num_loaded_rows_with_parent(row) * row_height;
}

int table_control::num_loaded_rows_with_parent(int parent) const
{
    if (!slots.contains(parent))
        return 0;
    int row = parent + 1;
    while (row < std::min(slots.end(), get_num_rows()) && source().get_row_parent(row) >= parent)
        ++row;
    return row - parent - 1;
}

// Scrolling.

void table_control::on_viewport_changed(rect visible, rect)
{
    viewport = visible;
    follow_viewport();
    load_rows();
}

void table_control::on_layout()
{
    themed_control::on_layout();
    choreography.table_size = { bounds().width(), bounds().height() };
    follow_viewport();
    load_rows();
}

void table_control::follow_viewport()
{
    if (row_height > 0)
        first_visible_row = std::max(0, truncate_to<int>(std::min(viewport.y1 / row_height, double(INT_MAX / 2))));
}

void table_control::move_tracked_row(int row)
{
    const point before = get_tracked_position();
    tracked_row = row;
    if (row < 0)
        tracked_position = before;
    else if (viewport.y1 > 0)
    {
        // The scroll area is about to keep the row at the top. Going there already saves making the rows in view twice,
        // and the layout sets it right if the area decides otherwise.
        first_visible_row = row;
        mark_layout_dirty();
    }
}

void table_control::track_position(point position)
{
    tracked_row = row_height > 0 ? std::max(0, truncate_to<int>(position.y / row_height)) : -1;
    tracked_position = { position.x, position.y - std::max(tracked_row, 0) * row_height };
}

point table_control::get_tracked_position()
{
    return { tracked_position.x, tracked_position.y + std::max(tracked_row, 0) * row_height };
}

// The controls of the rows.

void table_control::load_rows()
{
    if (is_updating())
        return;
    // What the source reports while it is being asked only joins in.
    ++update_depth;
    const bool animate = std::exchange(pending.animated, false) && is_animation_on();
    shift_rows(std::exchange(pending.shift, 0));
    if (std::exchange(pending.positions_dirty, false))
        calculate_positions(animate);
    if (std::exchange(pending.dragged_row_updated, false))
        renew_dragged_row();

    const bool stays = slots.first() == first_visible_row;
    const int first_rising_row = animate && stays ? slots.end() : INT_MAX;
    if (!stays)
        drop_leaving_rows();
    const bool measured = row_height > 0;
    calculate_subscription();
    fetch_rows(first_rising_row);
    if (!measured && calculate_subscription())
        fetch_rows(INT_MAX);

    if (std::exchange(pending.widest_lost, false))
        slots.for_each([this](int row, table_row* shown) { note_width(row, shown); });
    calculate_row_widths();
    --update_depth;
    if (std::exchange(pending.size_dirty, false))
        report_size_change(this);
}

// Gives the slots the rows in view and one more; before there is a height, one row to measure.
bool table_control::calculate_subscription()
{
    const double rows_in_view = row_height > 0 ? std::ceil(viewport.height() / float(row_height)) : 0;
    const int wanted = std::clamp(truncate_to<int>(rows_in_view + 1), 0, max_loaded_rows);
    if (slots.first() == first_visible_row && slots.size() == wanted)
        return false;
    drop_rows(slots.cover(first_visible_row, wanted));
    return true;
}

void table_control::fetch_rows(int first_rising_row)
{
    if (choreography.style == animation_style::expansion)
        set_update_animation_style(choreography.style, animation_row);

    for (int row = slots.first(); slots.contains(row); ++row)
    {
        const bool appear = std::exchange(slots[row].appear, false);
        if (slots[row].shown || (drag && drag->row == row) || row >= get_num_rows())
            continue;
        const SP<table_row> shown = update_cell(row, source().create_control(row));
        if (!shown)
            continue;
        if (!slots.contains(row) || slots[row].shown)
            return remove_child(shown.get());
        slots[row].shown = shown;
        if (appear && is_animation_on())
            choreography.appear(shown.get());
        if (row >= first_rising_row)
            choreography.rise(shown.get(), (row - first_rising_row) * row_height + bounds().height());
    }
}

// Wraps the content and puts it in its place. It is measured as a child, when the theme has had its say.
SP<table_row> table_control::update_cell(int row, SP<control> content)
{
    if (!content)
        return nullptr;
    const SP<table_row> shown = wrap_control(row, std::move(content));
    shown->set_selected(is_selected(row), false);
    add_child(shown);
    if (row_height == 0)
        set_row_height(shown->calculate_size().preferred.y);
    note_width(row, shown.get());
    shown->set_bounds(row_bounds(row));
    shown->update_layout();
    return shown;
}

SP<table_row> table_control::wrap_control(int, SP<control> content)
{
    return new table_row(std::move(content), row_theme_class);
}

void table_control::drop_rows(const row_slots::row_list& rows)
{
    for (const SP<table_row>& row : rows)
        remove_child(row.get());
}

void table_control::drop_leaving_rows()
{
    for (const SP<control>& child : std::vector(children()))
        if (const auto* row = dynamic_cast<table_row*>(child.get()); row && row->is_leaving())
            remove_child(child.get());
}

void table_control::shift_rows(int rows)
{
    if (rows == 0)
        return;
    const double distance = rows * row_height;
    const auto shift = [=](int, table_row* shown) {
        shown->set_position({ shown->bounds().x1, shown->bounds().y1 + distance });
        if (position_animation* running = find_position_animation(shown, axis::vertical))
            running->shift_values(distance);
    };
    slots.for_each(shift);
    if (drag)
        shift(drag->row, drag->lifted.get());
}

void table_control::calculate_positions(bool animate)
{
    slots.for_each([&](int row, table_row* shown) {
        const double y = row_bounds(row).y1;
        if (animate)
            return choreography.move(shown, y);
        shown->clear_animation(position_animation::name_for(axis::vertical));
        shown->set_position({ shown->bounds().x1, y });
    });
}

void table_control::calculate_row_widths()
{
    slots.for_each([this](int, table_row* shown) {
        const rect& r = shown->bounds();
        shown->set_bounds({ r.x1, r.y1, r.x1 + get_row_width(), r.y2 });
    });
}

void table_control::note_width(int row, table_row* shown)
{
    shown->noted_size = shown->calculate_size().preferred;
    const double width = shown->noted_size.x;
    if (width > widest_row_width)
    {
        widest_row_width = width;
        widest_row = row;
        pending.size_dirty = true;
    }
    else if (row == widest_row && width < widest_row_width)
        forget_widest_row();
}

void table_control::forget_widest_row()
{
    widest_row = -1;
    widest_row_width = 0;
    pending.widest_lost = pending.size_dirty = true;
}

void table_control::calculate_row_bounds()
{
    slots.for_each([](int, table_row* shown) { shown->mark_layout_dirty(); });
    forget_widest_row();

    SP<table_row> sample = slots.find(0);
    if (!sample && get_num_rows() > 0)
        sample = update_cell(0, source().create_control(0));
    if (sample)
        set_row_height(sample->calculate_size().preferred.y);
    else if (get_num_rows() == 0)
        row_height = 0;
    if (sample != slots.find(0))
        remove_child(sample.get());
    load_rows();
}

void table_control::set_row_height(double height)
{
    height = height > min_row_height ? std::min(height, max_row_height) : min_row_height;
    if (std::exchange(row_height, height) == height)
        return;
    slots.for_each([this](int row, table_row* shown) { jump_to(shown, row_bounds(row)); });
    pending.shift = 0;
    pending.size_dirty = true;
    follow_viewport();
}

rect table_control::row_bounds(int row) const
{
    const int place = drag ? drag->place_of(row) : row;
    return { 0, place * row_height, get_row_width(), (place + 1) * row_height };
}
