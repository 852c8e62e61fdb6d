#pragma once

#include "ui/table/table_control_handler.h"

#include <vector>

class concat_table_data_source;
class sheet_list;
class tree_control;

// The handler of the side bar's tree. It passes each event to the handler of the row's section, with the row's number
// there, and opens or closes a row for a click that this one leaves alone. Enter counts as a double click, and Escape
// gives the keys back to the sheets.
class expand_on_click_handler final : public table_control_handler
{
public:
    // All are borrowed.
    expand_on_click_handler(concat_table_data_source* rows, tree_control* tree, sheet_list* sheets)
        : rows(rows), tree(tree), sheets(sheets)
    {}

    // There is one for each of the sources, in their order.
    void add_handler(table_control_handler* handler, bool first);
    void remove_handler(table_control_handler* handler) { std::erase(handlers, handler); }

    bool can_select_row(int row) override;
    void on_row_selected(int row) override;
    bool select_row_on_click(int row, const px_mouse_button_event_t* event) override;
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override;
    bool on_event(int row, const px_event_t* event) override;

private:
    struct section_row
    {
        table_control_handler* handler = nullptr;
        int row = -1;
    };

    section_row locate(int source_row) const;
    bool toggle_expanded(int source_row);
    void focus_sheets();

    concat_table_data_source* const rows;
    tree_control* const tree;
    sheet_list* const sheets;
    std::vector<table_control_handler*> handlers;
};
