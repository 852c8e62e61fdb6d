#include "ui/table/drag_data_source.h"

#include "ui/control/control.h"

#include <algorithm>

namespace
{

// The number of a row once another one, or -1 for none, has been taken out of the list or put into it.
int without(int row, int taken_out)
{
    return taken_out >= 0 && row > taken_out ? row - 1 : row;
}

int with(int row, int put_in)
{
    return put_in >= 0 && row >= put_in ? row + 1 : row;
}

} // namespace

drag_data_source::drag_data_source(table_data_source* source, int erased_row)
    : table_data_adapter(source), erased_row(erased_row)
{}

drag_data_source::~drag_data_source() = default;

void drag_data_source::set_inserted_control(SP<control> shown)
{
    inserted_control = std::move(shown);
}

void drag_data_source::set_inserted_row(int row)
{
    if (row == inserted_row)
        return;
    report_begin_update();
    if (inserted_row >= 0)
        report_rows_erased(inserted_row, 1, true);
    inserted_row = row;
    if (row >= 0)
        report_rows_inserted(row, 1, true);
    report_end_update();
}

int drag_data_source::local_to_source(int row) const
{
    return row == inserted_row ? -1 : with(without(row, inserted_row), erased_row);
}

int drag_data_source::source_to_local(int row) const
{
    return row == erased_row ? -1 : with(without(row, erased_row), inserted_row);
}

int drag_data_source::get_num_rows()
{
    return source().get_num_rows() - (erased_row >= 0) + (inserted_row >= 0);
}

SP<control> drag_data_source::create_control(int row)
{
    return row == inserted_row ? inserted_control : source().create_control(local_to_source(row));
}

int drag_data_source::get_row_indentation_level(int row)
{
    row = local_to_source(row);
    return row < 0 ? 0 : source().get_row_indentation_level(row);
}

int drag_data_source::get_row_num_children(int row)
{
    row = local_to_source(row);
    return row < 0 ? 0 : source().get_row_num_children(row);
}

int drag_data_source::get_row_parent(int row)
{
    row = local_to_source(row);
    return row < 0 ? -1 : source().get_row_parent(row);
}

bool drag_data_source::is_expandable(int row)
{
    row = local_to_source(row);
    return row >= 0 && source().is_expandable(row);
}

void drag_data_source::rows_inserted(int first, int count, bool animate)
{
    if (erased_row >= first)
        erased_row += count;
    else if (erased_row >= 0)
        --first;

    if (inserted_row >= first)
        inserted_row += count;
    else if (inserted_row >= 0)
        ++first;
    report_rows_inserted(first, count, animate);
}

void drag_data_source::rows_erased(int first, int count, bool animate)
{
    if (erased_row >= first + count)
        erased_row -= count;
    else if (erased_row >= first)
    {
        erased_row = -1;
        --count;
    }
    else if (erased_row >= 0)
        --first;

    // The inserted row stays, so the rows on its two sides are reported apart.
    const int before = inserted_row < 0 ? count : std::clamp(inserted_row - first, 0, count);
    if (inserted_row >= 0)
        inserted_row -= before;
    report_begin_update();
    if (before > 0)
        report_rows_erased(first, before, animate);
    if (count > before)
        report_rows_erased(first + 1, count - before, animate);
    report_end_update();
}
