#pragma once

#include "ui/table/index_set.h"

// How a row is selected. Without any of these it is added to the selection and becomes the primary row.
enum select_flag : unsigned
{
    select_flag_deselect = 0x1,
    select_flag_clear = 0x4,  // deselects all rows first
    select_flag_extend = 0x8, // selects from the primary row on, in place of the last extension
    select_flag_no_notify = 0x10,
    select_flag_no_animation = 0x20,
    select_flag_reveal = 0x40,
    select_flag_keep_primary = 0x80,
    select_flag_make_primary = 0x100, // becomes the primary row in the end, if it is still selected

    // How the keys select a row.
    select_flags_go_to = select_flag_clear | select_flag_reveal | select_flag_make_primary,
};

// The selected rows of a list. One of them is the primary row, from which extensions start.
class row_selection
{
public:
    enum class outcome
    {
        selected,
        selected_already,
        nothing_to_extend,
    };

    // A row outside the list is not selected, but may become the primary one.
    outcome select(int row, unsigned flags, int num_rows);
    void add(int row) { rows.add(row, row + 1); }
    void make_primary_if_selected(int row);

    bool contains(int row) const { return rows.contains(row); }
    const index_set& get_rows() const { return rows; }
    // The primary row, else the first selected one, else -1.
    int leading_row() const;

    void rows_inserted(int first, int count);
    void rows_erased(int first, int count);

private:
    index_set rows;
    int primary_row = -1;
    int extension_end = -1;
};
