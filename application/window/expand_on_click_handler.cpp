#include "application/window/expand_on_click_handler.h"

#include "application/panel/panel_parts.h"
#include "application/sheet/sheet_list.h"
#include "ui/table/concat_table_data_source.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/drag_events.h"

void expand_on_click_handler::add_handler(table_control_handler* handler, bool first)
{
    handlers.insert(first ? handlers.begin() : handlers.end(), handler);
}

expand_on_click_handler::section_row expand_on_click_handler::locate(int source_row) const
{
    int section = -1, row = -1;
    if (source_row < 0 || !rows->lookup_source_index(source_row, &section, &row) || size_t(section) >= handlers.size())
        return {};
    return { handlers[size_t(section)], row };
}

bool expand_on_click_handler::can_select_row(int row)
{
    const section_row place = locate(row < 0 ? row : tree->translate_row(row));
    return !place.handler || place.handler->can_select_row(place.row);
}

void expand_on_click_handler::on_row_selected(int row)
{
    if (const section_row place = locate(row); place.handler)
        place.handler->on_row_selected(place.row);
}

bool expand_on_click_handler::select_row_on_click(int row, const px_mouse_button_event_t* event)
{
    const section_row place = locate(row);
    return !place.handler || place.handler->select_row_on_click(place.row, event);
}

bool expand_on_click_handler::on_row_clicked(int row, const px_mouse_button_event_t* event)
{
    if (const section_row place = locate(row); place.handler && place.handler->on_row_clicked(place.row, event))
        return true;
    if (event->button != px_button_t::left || event->action == px_button_action_t::single_click)
        return false;
    // The further clicks of a double or triple click leave open what the first has opened.
    if (event->action != px_button_action_t::released)
        return tree->is_expandable(tree->map_source_row_to_local(row));
    return toggle_expanded(row);
}

bool expand_on_click_handler::toggle_expanded(int row)
{
    const int visible_row = tree->map_source_row_to_local(row);
    if (visible_row < 0 || !tree->is_expandable(visible_row))
        return false;
    tree->toggle_expanded_for_row(visible_row, g_animate_tree_expansion);
    return true;
}

bool expand_on_click_handler::on_event(int row, const px_event_t* event)
{
    const section_row place = locate(row);
    if (is_plain_enter(event))
    {
        const px_mouse_button_event_t twice = { .button = px_button_t::left,
                                                .action = px_button_action_t::double_click };
        // What is left is an open file, which its row has brought up already.
        if (!(place.handler && place.handler->on_row_clicked(place.row, &twice)) && !toggle_expanded(row))
            focus_sheets();
        return true;
    }
    if (is_escape_press(event))
    {
        focus_sheets();
        return true;
    }
    return place.handler && place.handler->on_event(place.row, event);
}

void expand_on_click_handler::focus_sheets()
{
    sheets->focus_group(sheets->selected_group());
}
