#include "application/pane/grid_layout_control.h"

#include "application/pane/pane_container_control.h"
#include "px/event.h"
#include "px/render_context.h"
#include "ui/control/properties.h"
#include "ui/widgets/drag_resizer.h"

namespace
{

constexpr int first_row_id = 1000; // of the splitters; those of the columns start at 0
constexpr double splitter_half_width = 3;
constexpr double min_pane_extent = 50;

property_map create_meta_class()
{
    using self = grid_layout_control;
    property_map map = create_property_map();
    add_property<self>(&map, "border_size", &self::get_border_size, &self::set_border_size);
    add_property<self>(&map, "border_color", &self::get_border_color, &self::set_border_color);
    return map;
}

bool is_inner_line(int index, const std::vector<double>& lines)
{
    return index > 0 && size_t(index) + 1 < lines.size();
}

// Moves one line. It works on a copy of the fraction, since a plugin may replace the layout during the drag.
class line_drag final : public drag_handler
{
public:
    line_drag(const px_mouse_button_event_t* press, control* grid, std::vector<double>& lines, int index,
              bool horizontal)
        : lines(lines), index(index), fraction(lines[index])
    {
        const double per_point = 1 / std::max(horizontal ? grid->bounds().width() : grid->bounds().height(), 1.0);
        const double room = min_pane_extent * per_point;
        // Columns have no best size for a double click to go to.
        px_mouse_button_event_t single_click = *press;
        single_click.action = px_button_action_t::single_click;
        resizer = new drag_resizer(&single_click, &fraction, grid, horizontal, lines[index - 1] + room,
                                   lines[index + 1] - room, per_point, 0);
    }

    drag_result handle_event(const px_event_t* event) override
    {
        const drag_result result = resizer->handle_event(event);
        if (result == drag_result::handled && is_inner_line(index, lines))
            lines[index] = fraction;
        return result;
    }

    px_cursor_t calculate_cursor() override { return resizer->calculate_cursor(); }

private:
    std::vector<double>& lines;
    const int index;
    double fraction;
    SP<drag_resizer> resizer;
};

} // namespace

const meta_class* grid_layout_control::class_get_class()
{
    static const meta_class meta("grid_layout_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void grid_layout_control::add_managed_child(pane_container_control* pane)
{
    panes.push_back(pane);
    add_child(pane);
    if (!focused_child())
        pane->acquire_input_focus(this);
    mark_layout_dirty();
}

void grid_layout_control::remove_managed_child(pane_container_control* pane)
{
    std::erase(panes, pane);
    remove_child(pane);
    if (!focused_child() && !panes.empty())
        panes.front()->acquire_input_focus(this);
    mark_layout_dirty();
}

void grid_layout_control::set_border_size(int size)
{
    if (size >= 0 && std::exchange(border_size, size) != size)
        mark_layout_dirty();
}

void grid_layout_control::set_border_color(color c)
{
    if (std::exchange(border_color, c) != c)
        mark_dirty();
}

rect grid_layout_control::cell_bounds(size_t index) const
{
    const auto place = [](double fraction, double extent) { return std::round(std::clamp(fraction, 0., 1.) * extent); };
    const recti& cell = layout->cells[index];
    const double width = bounds().width(), height = bounds().height();
    return { place(layout->cols[cell.x1], width), place(layout->rows[cell.y1], height),
             place(layout->cols[cell.x2], width), place(layout->rows[cell.y2], height) };
}

void grid_layout_control::on_layout()
{
    for (size_t i = 0; i < num_placed(); ++i)
    {
        const rect cell = cell_bounds(i);
        const double left = cell.x1 > 0 ? cell.x1 + border_size : 0, top = cell.y1 > 0 ? cell.y1 + border_size : 0;
        panes[i]->place({ left, top, std::max(left, cell.x2), std::max(top, cell.y2) }, bounds().height());
    }
}

void grid_layout_control::draw(px_render_context* context, rect area)
{
    const auto hides_area = [&](const pane_container_control* pane) {
        return intersect(pane->get_cell(), area) == area;
    };
    if (std::ranges::none_of(panes, hides_area))
        context->draw_rect(area, border_color);
}

void grid_layout_control::create_tracking_rects(std::vector<tracking_rect>* rects)
{
    // An overlay that may reach beyond its cell takes the clicks on what it covers.
    if (std::ranges::any_of(panes, [](const auto* pane) { return pane->bounds() != pane->get_cell(); }))
        return;
    const auto across = px_cursor_t(px_cursor_resize_left | px_cursor_resize_right);
    const auto up_and_down = px_cursor_t(px_cursor_resize_up | px_cursor_resize_down);
    for (size_t i = 0; i < num_placed(); ++i)
    {
        const recti& cell = layout->cells[i];
        const rect r = cell_bounds(i);
        if (is_inner_line(cell.x1, layout->cols) && cell.x1 < first_row_id)
            rects->push_back(
                { { r.x1 - splitter_half_width, r.y1, r.x1 + splitter_half_width, r.y2 }, across, this, cell.x1 });
        if (is_inner_line(cell.y1, layout->rows))
            rects->push_back({ { r.x1, r.y1 - splitter_half_width, r.x2, r.y1 + splitter_half_width },
                               up_and_down,
                               this,
                               first_row_id + cell.y1 });
    }
}

SP<drag_handler> grid_layout_control::drag_tracking_rect(int id, const px_mouse_button_event_t* press)
{
    const bool is_column = id < first_row_id;
    std::vector<double>& lines = is_column ? layout->cols : layout->rows;
    const int index = is_column ? id : id - first_row_id;
    return is_inner_line(index, lines) ? new line_drag(press, this, lines, index, is_column) : nullptr;
}
