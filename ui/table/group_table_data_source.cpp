#include "ui/table/group_table_data_source.h"

#include "ui/widgets/label_control.h"

void group_table_data_source::set_parent_name(const std::string& name)
{
    if (name == heading)
        return;
    heading = name;
    report_rows_updated(0, 1);
}

SP<control> group_table_data_source::create_control(int row)
{
    if (row != 0)
        return row > 0 ? source().create_control(row - 1) : nullptr;
    auto label = make_sp<label_control>(heading);
    label->set_theme_class_name("sidebar_heading");
    label->calculate_bounds();
    return label;
}

int group_table_data_source::get_row_indentation_level(int row)
{
    return row < 1 ? 0 : source().get_row_indentation_level(row - 1) + 1;
}

int group_table_data_source::get_row_num_children(int row)
{
    if (row == 0)
        return source().get_num_rows();
    return row < 0 ? 0 : source().get_row_num_children(row - 1);
}

int group_table_data_source::get_row_parent(int row)
{
    return row < 1 ? -1 : source().get_row_parent(row - 1) + 1;
}

bool group_table_data_source::is_expandable(int row)
{
    return row == 0 || (row > 0 && source().is_expandable(row - 1));
}

bool group_table_data_source::can_move_row(int row)
{
    return row >= 1 && source().can_move_row(row - 1);
}

bool group_table_data_source::move_row(int from, int to, int parent)
{
    return from >= 1 && to >= 1 && source().move_row(from - 1, to - 1, std::max(parent - 1, -1));
}

int inline_group_table_data_source::get_row_indentation_level(int row)
{
    return row < 1 ? 0 : source().get_row_indentation_level(row - 1);
}

int inline_group_table_data_source::get_row_num_children(int row)
{
    return row < 1 ? 0 : source().get_row_num_children(row - 1);
}

int inline_group_table_data_source::get_row_parent(int row)
{
    const int parent = group_table_data_source::get_row_parent(row);
    return parent < 1 ? -1 : parent;
}

bool inline_group_table_data_source::is_expandable(int row)
{
    return row >= 1 && source().is_expandable(row - 1);
}
