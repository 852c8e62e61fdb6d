#include "ui/table/table_mouse.h"

#include "ui/table/table_control.h"
#include "ui/widgets/drag_events.h"
#include "ui/window/window.h"

namespace
{

constexpr double drag_threshold = 3;

int row_under(table_control* table, const px_mouse_button_event_t& event)
{
    return table->row_at_control_position(table->to_local({ event.x, event.y }).y);
}

// It knows the pressed row by its control, which keeps its identity when rows come and go around it.
class table_row_drag_handler final : public drag_handler
{
public:
    table_row_drag_handler(table_control* table, int row, const px_mouse_button_event_t& press)
        : table(table), pressed(table->get_row_control(row)), start{ press.x, press.y }, button(press.button)
    {}
    ~table_row_drag_handler() override { table->cancel_drag(); }

    drag_result handle_event(const px_event_t* event) override
    {
        if (!table->get_window())
            return drag_result::pass_through;
        switch (event->type)
        {
        case px_event_type::key:
            if (event->key.key == px_key_escape)
                return event->key.pressed ? drag_result::handled : drag_result::finished;
            // What is typed before the button is up again is for whoever has the keys. Modifiers are part of the click.
            return event->key.pressed && event->key.key != 0 && !table->is_dragging_row() ? drag_result::pass_through
                                                                                          : drag_result::handled;
        case px_event_type::mouse_button:
            if (!is_release_of(event, button))
                return drag_result::handled;
            release(event->mouse_button);
            return drag_result::finished;
        case px_event_type::mouse_motion:
            if (button == px_button_t::left)
                move({ event->mouse_motion.x, event->mouse_motion.y });
            return drag_result::handled;
        default: return drag_result::ignored;
        }
    }

private:
    void move(point to)
    {
        if (!table->is_dragging_row() && length(to - start) >= drag_threshold)
            table->begin_drag(table->row_for_control(pressed.get()), table->to_local(start));
        table->update_drag(table->to_local(to));
    }

    void release(const px_mouse_button_event_t& event)
    {
        if (table->is_dragging_row())
            return table->commit_drag();
        const int row = row_under(table.get(), event);
        if (table->handler && pressed && pressed == table->get_row_control(row))
            table->handler->on_row_clicked(table->translate_row(row), &event);
    }

    const SP<table_control> table;
    const SP<table_row> pressed;
    const point start;
    const px_button_t button;
};

unsigned select_flags_for(const px_mouse_button_event_t& press, bool is_selected)
{
    if (press.modifiers & (px_modifier_control | px_modifier_super))
        return is_selected ? select_flag_deselect : select_flag_make_primary;
    if (press.modifiers & px_modifier_shift)
        return select_flag_extend;
    // A context menu is about all that is selected.
    const bool keeps_others = press.button == px_button_t::right && is_selected;
    return select_flag_make_primary | (keeps_others ? 0u : select_flag_clear);
}

} // namespace

void press_table_row(table_control* pressed_table, const px_mouse_button_event_t* press)
{
    const SP<table_control> table = pressed_table;
    const int row = row_under(table.get(), *press);
    if (row < 0)
        return;

    // Each call of the handler may change the rows, or take the list away and delete the handler with it.
    const window* const shown_in = table->get_window();
    const auto is_gone = [&] { return table->get_window() != shown_in || row >= table->get_num_rows(); };

    const bool was_selected = table->is_selected(row);
    if (!table->handler || table->handler->select_row_on_click(table->translate_row(row), press))
        if (!is_gone())
            table->select_row(row, select_flags_for(*press, was_selected));
    if (is_gone() || (table->handler && table->handler->on_row_clicked(table->translate_row(row), press)) || is_gone())
        return;

    if (window* w = table->get_window())
        w->begin_drag(new table_row_drag_handler(table.get(), row, *press));
    if (was_selected && press->button == px_button_t::left && press->action == px_button_action_t::single_click)
        table->acquire_input_focus();
}
