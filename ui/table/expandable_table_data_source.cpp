#include "ui/table/expandable_table_data_source.h"

#include "ui/control/control.h"

#include <cassert>

expandable_table_data_source::expandable_table_data_source(table_data_source* tree) : table_data_adapter(tree)
{
    expanded.add(-1, 0);
    map_children_in_span(0, tree->get_num_rows(), false);
}

int expandable_table_data_source::source_to_local(int source_row) const
{
    return visible.contains(source_row) ? visible.count_below(source_row) : -1;
}

void expandable_table_data_source::expand_row(int row, bool animate)
{
    if (!has_row(row) || is_expanded(row))
        return;
    const int source_row = local_to_source(row);
    expanded.add(source_row, source_row + 1);

    const auto [first, end] = descendants(source_row);
    report_begin_update();
    map_children_in_span(first, end, animate);
    report_end_update();
}

void expandable_table_data_source::collapse_row(int row, bool animate)
{
    if (!has_row(row))
        return;
    const int source_row = local_to_source(row);
    const auto [first, end] = descendants(source_row);
    const index_set::span hidden = local_rows(first, end);
    visible.remove(first, end);
    expanded.remove(source_row, source_row + 1);

    report_begin_update();
    for (int i = hidden.start; i < hidden.end; ++i)
        report_rows_erased(hidden.start, 1, animate);
    report_end_update();
}

void expandable_table_data_source::recurse_expand_row(int row)
{
    if (!has_row(row))
        return;
    report_begin_update();
    collapse_row(row, false);
    const auto [first, end] = descendants(local_to_source(row));
    for (int r = first; r < end; ++r)
        if (source().get_row_num_children(r) > 0)
            expanded.add(r, r + 1);
    expand_row(row, false);
    report_end_update();
}

void expandable_table_data_source::recurse_collapse_row(int row)
{
    if (!has_row(row))
        return;
    const auto [first, end] = descendants(local_to_source(row));
    expanded.remove(first, end);
    collapse_row(row, false);
}

void expandable_table_data_source::validate()
{
    expanded.check();
    visible.check();
    validate_num_rows();
    for (int r = 0; r < source().get_num_rows(); ++r)
        assert(visible.contains(r) == has_open_parent(r));
}

void expandable_table_data_source::validate_num_rows()
{
    assert(visible.count_below(source().get_num_rows()) == visible.size());
}

SP<control> expandable_table_data_source::create_control(int row)
{
    return has_row(row) ? source().create_control(local_to_source(row)) : nullptr;
}

int expandable_table_data_source::get_row_indentation_level(int row)
{
    return has_row(row) ? source().get_row_indentation_level(local_to_source(row)) : 0;
}

int expandable_table_data_source::get_row_num_children(int row)
{
    return has_row(row) ? source().get_row_num_children(local_to_source(row)) : 0;
}

int expandable_table_data_source::get_row_parent(int row)
{
    return has_row(row) ? source_to_local(source().get_row_parent(local_to_source(row))) : -1;
}

bool expandable_table_data_source::is_expandable(int row)
{
    return has_row(row) && source().is_expandable(local_to_source(row));
}

bool expandable_table_data_source::can_move_row(int row)
{
    return has_row(row) && source().can_move_row(local_to_source(row));
}

bool expandable_table_data_source::move_row(int from, int to, int parent)
{
    return source().move_row(local_to_source(from), local_to_source(to), local_to_source(parent));
}

void expandable_table_data_source::rows_inserted(int first, int count, bool animate)
{
    update_index_set_for_insert(expanded, first, count);
    update_index_set_for_insert(visible, first, count);

    // New rows are collapsed, so whatever lies below one of them is hidden.
    report_begin_update();
    for (int r = first; r < first + count; r = descendants(r).end)
        if (has_open_parent(r))
            map_source_rows(r, 1, animate);
    report_end_update();
}

void expandable_table_data_source::rows_erased(int first, int count, bool animate)
{
    const index_set::span gone = local_rows(first, first + count);
    update_index_set_for_erase(expanded, first, count);
    update_index_set_for_erase(visible, first, count);

    report_begin_update();
    for (int row = gone.end - 1; row >= gone.start; --row)
        report_rows_erased(row, 1, animate);
    report_end_update();
}

void expandable_table_data_source::rows_updated(int first, int count)
{
    const index_set::span changed = local_rows(first, first + count);
    report_begin_update();
    for (int row = changed.start; row < changed.end; ++row)
        report_rows_updated(row, 1);
    report_end_update();
}

index_set::span expandable_table_data_source::descendants(int source_row)
{
    return { source_row + 1, source_row + 1 + source().get_row_num_children(source_row) };
}

index_set::span expandable_table_data_source::local_rows(int first, int end) const
{
    return { visible.count_below(first), visible.count_below(end) };
}

// A parent that is visible has expanded ancestors, so there is no need to climb further.
bool expandable_table_data_source::has_open_parent(int source_row)
{
    const int parent = source().get_row_parent(source_row);
    return parent < 0 || (expanded.contains(parent) && visible.contains(parent));
}

void expandable_table_data_source::map_source_rows(int first, int count, bool animate)
{
    visible.add(first, first + count);
    report_rows_inserted(visible.count_below(first), count, animate);
}

void expandable_table_data_source::map_children_in_span(int first, int end, bool animate)
{
    for (int r = first; r < end; r = expanded.contains(r) ? r + 1 : descendants(r).end)
        map_source_rows(r, 1, animate);
}
