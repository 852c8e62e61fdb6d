#pragma once

#include "ui/table/index_set.h"
#include "ui/table/table_data_adapter.h"

// Those rows of a tree whose ancestors are all expanded, numbered densely. Rows are local ones unless said otherwise.
class expandable_table_data_source : public table_data_adapter
{
public:
    // At first only the top level is visible.
    explicit expandable_table_data_source(table_data_source* tree);

    // A negative row stays as it is, and one past the last gives the end of the last visible run.
    int local_to_source(int row) const { return row < 0 ? row : visible.nth(row); }
    // -1 when the row is hidden.
    int source_to_local(int source_row) const;

    // Row -1, the root above the top level, is always expanded. New rows are not.
    bool is_expanded(int row) const { return expanded.contains(local_to_source(row)); }
    // These leave the rows below expanded or collapsed as they were.
    void expand_row(int row, bool animate);
    void collapse_row(int row, bool animate);
    // The row and all below it, without animation.
    void recurse_expand_row(int row);
    void recurse_collapse_row(int row);
    void expand_all() { recurse_expand_row(0); }

    // Assert that the sets are in order, and that exactly the rows with expanded ancestors are visible.
    void validate();
    void validate_num_rows();

    int get_num_rows() override { return visible.size(); }
    SP<control> create_control(int row) override;
    int get_row_indentation_level(int row) override;
    // Counts hidden rows too.
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
    bool can_move_row(int row) override;
    bool move_row(int from, int to, int parent) override;

    void rows_inserted(int first, int count, bool animate) override;
    void rows_erased(int first, int count, bool animate) override;
    void rows_updated(int first, int count) override;

private:
    bool has_row(int row) const { return row >= 0 && row < visible.size(); }
    // These take source rows.
    index_set::span descendants(int source_row);
    index_set::span local_rows(int first, int end) const;
    bool has_open_parent(int source_row);
    void map_source_rows(int first, int count, bool animate);
    void map_children_in_span(int first, int end, bool animate);

    // Both hold source rows.
    index_set expanded;
    index_set visible;
};
