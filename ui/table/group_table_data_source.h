#pragma once

#include "ui/table/table_data_adapter.h"

#include <string>

// A heading as row 0, and below it, as its children, the rows of another source.
class group_table_data_source : public table_data_adapter
{
public:
    explicit group_table_data_source(table_data_source* child) : table_data_adapter(child) {}

    // The heading's text.
    void set_parent_name(const std::string& name);

    int get_num_rows() override { return source().get_num_rows() + 1; }
    SP<control> create_control(int row) override;
    int get_row_indentation_level(int row) override;
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
    bool can_move_row(int row) override;
    bool move_row(int from, int to, int parent) override;

    void rows_inserted(int first, int count, bool animate) override { report_rows_inserted(first + 1, count, animate); }
    void rows_erased(int first, int count, bool animate) override { report_rows_erased(first + 1, count, animate); }
    void rows_updated(int first, int count) override { report_rows_updated(first + 1, count); }

private:
    std::string heading;
};

// The same with a heading that does not fold: the rows of the other source stay at the top level.
class inline_group_table_data_source : public group_table_data_source
{
public:
    using group_table_data_source::group_table_data_source;

    int get_row_indentation_level(int row) override;
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
};
