#pragma once

#include "ui/table/table_control_handler.h"

#include <optional>
#include <utility>
#include <vector>

class sheet;
class sheet_list;
class tree_control;

// The open files in the side bar's tree: their selection follows the sheets, and the other way round.
class open_files_section final : public table_control_handler
{
public:
    explicit open_files_section(sheet_list& list) : list(list) {}

    tree_control* tree = nullptr; // borrowed

    void expand_groups();
    // Called when another sheet is on display. Selects its row: alone, unless the user is walking through the tree. If
    // it has no row, no open file stays selected.
    void follow(const sheet* selected);
    void select_only(const sheet* selected);

    bool can_select_row(int row) override { return tab_in_row(row).has_value(); }
    void on_row_selected(int row) override;
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override;

private:
    using tab_position = std::pair<int, int>;

    // The tab that the row shows; none for a heading.
    std::optional<tab_position> tab_in_row(int row) const;
    int heading_row(int group) const;
    // The row's number in the tree; -1 when the tree does not show it.
    int visible_row_of(const sheet* tab) const;
    std::vector<tab_position> selected_tabs() const;

    sheet_list& list;
    bool following_tree = false;
};
