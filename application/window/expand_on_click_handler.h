#pragma once

#include "ui/table/table_control_handler.h"

#include <vector>

class concat_table_data_source;
class control;
class tree_control;

// The handler of the side bar's tree. It passes each event to the handler of the row's section, with the row's number
// there, and opens or closes a row for a click that this one leaves alone.
class expand_on_click_handler final : public table_control_handler
{
public:
    // All are borrowed.
    expand_on_click_handler(concat_table_data_source* rows, tree_control* tree, control* layout_control)
        : rows(rows), tree(tree), layout_control(layout_control)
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

    concat_table_data_source* const rows;
    tree_control* const tree;
    control* const layout_control;
    std::vector<table_control_handler*> handlers;
};
