#pragma once

#include "ui/table/table_data_adapter.h"

// The rows of a tab strip while a tab is dragged: those of its source without the "erased" one, which is being dragged
// away, and with an "inserted" one where the tab would land. Either is -1 when there is none.
class drag_data_source : public table_data_adapter
{
public:
    drag_data_source(table_data_source* source, int erased_row);
    ~drag_data_source() override;

    // In the source's numbers. It follows the source's changes, and becomes -1 when its row goes.
    int get_erased_row() const { return erased_row; }
    // Sets it without a report to the subscriber.
    void set_erased_row(int row) { erased_row = row; }

    // What the inserted row shows.
    void set_inserted_control(SP<control> shown);
    // In the local numbers. It keeps its place among the other rows when those change.
    int get_inserted_row() const { return inserted_row; }
    void set_inserted_row(int row);

    // These convert between the two numberings. The inserted and the erased row are only in one of them, and give -1.
    int local_to_source(int row) const;
    int source_to_local(int row) const;

    int get_num_rows() override;
    SP<control> create_control(int row) override;
    int get_row_indentation_level(int row) override;
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
    bool can_move_row(int) override { return false; }

    void rows_inserted(int first, int count, bool animate) override;
    void rows_erased(int first, int count, bool animate) override;
    void rows_updated(int, int) override {}

private:
    SP<control> inserted_control;
    int erased_row;
    int inserted_row = -1;
};
