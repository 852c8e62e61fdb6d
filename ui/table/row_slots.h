#pragma once

#include "ui/table/table_row.h"

// The run of rows that a list has controls for. An operation that takes controls out of it answers them.
class row_slots
{
public:
    struct row_entry
    {
        SP<table_row> shown; // null until it is made, while it is dragged, and for a row that shows nothing
        bool appear = false; // it is to come in with an animation
    };
    using row_list = std::vector<SP<table_row>>;

    int first() const { return first_row; }
    int end() const { return first_row + size(); }
    int size() const { return int(entries.size()); }
    bool contains(int row) const { return row >= first_row && row < end(); }

    row_entry& operator[](int row) { return entries[row - first_row]; }
    // The control of a row, or null, and the row of a control, or -1.
    table_row* find(int row) const { return contains(row) ? entries[row - first_row].shown.get() : nullptr; }
    int row_of(const table_row* shown) const;

    // Calls visit(row, control) for the slots that have a control.
    template <class Visitor>
    void for_each(Visitor visit) const
    {
        for (int row = first_row; row < end(); ++row)
            if (table_row* shown = find(row))
                visit(row, shown);
    }

    // Becomes another run, and keeps the slots that both have.
    row_list cover(int first, int count);

    // Follow the source. The run never grows by this, and new rows at its very start count as lying before it.
    row_list rows_inserted(int first, int count, bool appear);
    row_list rows_erased(int first, int count);
    row_list rows_updated(int first, int count) { return take(first, first + count); }

private:
    row_list take(int first, int end);

    int first_row = 0;
    std::vector<row_entry> entries;
};
