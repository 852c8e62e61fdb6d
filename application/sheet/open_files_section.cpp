#include "application/sheet/open_files_section.h"

#include "application/sheet/sheet_list.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/drag_events.h"

void open_files_section::expand_groups()
{
    for (int group = 0; tree && group < list.num_groups(); ++group)
        tree->expand_row(tree->map_source_row_to_local(heading_row(group)), false);
}

void open_files_section::follow(const sheet* selected)
{
    if (!tree || !tree->has_input_focus())
        return select_only(selected);
    // The walk goes on from where it is.
    if (const int row = visible_row_of(selected); row >= 0 && !tree->is_selected(row))
        tree->select_row(row, select_flag_keep_primary | select_flag_no_notify);
}

void open_files_section::select_only(const sheet* selected)
{
    // What the user has just selected there may be several rows.
    if (!tree || following_tree)
        return;
    if (const int row = visible_row_of(selected); row >= 0)
        return tree->select_row(row, select_flag_clear | select_flag_make_primary | select_flag_no_notify);
    for (const auto& [group, index] : selected_tabs())
        tree->select_row(visible_row_of(list.get_sheet_by_index(group, index)),
                         select_flag_deselect | select_flag_keep_primary | select_flag_no_notify);
}

void open_files_section::on_row_selected(int row)
{
    const std::optional<tab_position> tab = tab_in_row(row);
    if (!tab)
        return;
    following_tree = true;
    const sheet_list::keep_focus walking(list, tree && tree->has_input_focus());
    list.select_sheet(tab->first, tab->second);
    following_tree = false;
}

bool open_files_section::on_row_clicked(int row, const px_mouse_button_event_t* event)
{
    const std::optional<tab_position> tab = tab_in_row(row);
    if (!tree || !tab || event->action == px_button_action_t::released)
        return false;
    if (event->button == px_button_t::right)
    {
        list.handler->on_row_menu({ event->x, event->y }, selected_tabs());
        return true;
    }
    // What is typed next is for the file.
    if (event->button == px_button_t::left)
        list.focus_group(tab->first);
    return false;
}

std::optional<open_files_section::tab_position> open_files_section::tab_in_row(int row) const
{
    int group = 0, local = 0;
    if (row < 0 || !list.lookup_source_index(row, &group, &local) || local == 0)
        return std::nullopt;
    return tab_position(group, local - 1);
}

int open_files_section::heading_row(int group) const
{
    int row = 0;
    for (int before = 0; before < group; ++before)
        row += list.get_row_num_children(row) + 1;
    return row;
}

int open_files_section::visible_row_of(const sheet* tab) const
{
    int group = -1, index = -1;
    list.find_sheet(tab, &group, &index);
    return index < 0 ? -1 : tree->map_source_row_to_local(heading_row(group) + 1 + index);
}

std::vector<open_files_section::tab_position> open_files_section::selected_tabs() const
{
    std::vector<tab_position> tabs;
    for (int row = 0; row < list.get_num_rows(); ++row)
        if (const auto tab = tab_in_row(row); tab && tree->is_selected(tree->map_source_row_to_local(row)))
            tabs.push_back(*tab);
    return tabs;
}
