#include "ui/table/string_table.h"

#include "ui/widgets/label_control.h"

void string_table::insert(iterator position, const std::string& text)
{
    const int row = int(position - begin());
    rows.insert(position, text);
    report_rows_inserted(row, 1, true);
}

void string_table::erase(iterator position)
{
    const int row = int(position - begin());
    rows.erase(position);
    report_rows_erased(row, 1, true);
}

SP<control> string_table::create_control(int row)
{
    auto label = make_sp<label_control>(rows[row]);
    label->set_color(opaque_white);
    label->calculate_bounds();
    return label;
}

bool string_table::move_row(int from, int to, int)
{
    if (from == to)
        return true;
    std::string moved = std::move(rows[from]);
    rows.erase(rows.begin() + from);
    rows.insert(rows.begin() + to, std::move(moved));

    report_begin_update();
    report_rows_erased(from, 1, false);
    report_rows_inserted(to, 1, false);
    report_end_update();
    return true;
}
