#include "ui/table/row_selection.h"

#include <algorithm>

row_selection::outcome row_selection::select(int row, unsigned flags, int num_rows)
{
    const bool deselect = flags & select_flag_deselect, extend = flags & select_flag_extend;
    if (flags & select_flag_clear)
        rows.clear();
    if (rows.contains(row) && !deselect && !extend)
        return outcome::selected_already;

    if (row >= 0 && row < num_rows)
    {
        if (extend && primary_row < 0)
            return outcome::nothing_to_extend;
        const int anchor = extend ? std::min(primary_row, num_rows - 1) : row;
        if (extend && !deselect && extension_end >= 0)
            rows.remove(std::min(anchor, extension_end), std::max(anchor, extension_end) + 1);
        if (deselect)
            rows.remove(std::min(anchor, row), std::max(anchor, row) + 1);
        else
            rows.add(std::min(anchor, row), std::max(anchor, row) + 1);
    }

    if (extend)
        extension_end = row;
    else if (!(flags & select_flag_keep_primary))
    {
        primary_row = deselect ? -1 : row;
        extension_end = -1;
    }
    return outcome::selected;
}

void row_selection::make_primary_if_selected(int row)
{
    if (rows.contains(row))
        primary_row = row;
}

int row_selection::leading_row() const
{
    return primary_row >= 0 ? primary_row : rows.empty() ? -1 : rows.spans().front().start;
}

void row_selection::rows_inserted(int first, int count)
{
    update_index_set_for_insert(rows, first, count);
    for (int* row : { &primary_row, &extension_end })
        if (*row >= first)
            *row += count;
}

void row_selection::rows_erased(int first, int count)
{
    update_index_set_for_erase(rows, first, count);
    for (int* row : { &primary_row, &extension_end })
        if (!rows.contains(*row))
            *row = -1;
}
