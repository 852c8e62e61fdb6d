#include "application/sheet/sheet_rows.h"

#include "application/sheet/sheet_group.h"
#include "application/sheet/sheet_list.h"

namespace
{

constexpr char sheet_payload_type[] = "sheet";

} // namespace

sheet_label::sheet_label(sheet* named)
    : fading_label_control(named->get_name()), named(named), watcher([this] { set_text(this->named->get_name()); })
{
    watcher.watch(&named->changed);
    calculate_bounds();
}

int sheet_rows::get_num_rows()
{
    return group.size();
}

SP<control> sheet_rows::create_control(int row)
{
    sheet* const tab = group.tab_at(row);
    return tab ? new sheet_label(tab) : nullptr;
}

dragged_sheet* dragged_sheet::in(drag_data* payload)
{
    void* found = nullptr;
    return payload->extract(sheet_payload_type, &found) ? static_cast<dragged_sheet*>(found) : nullptr;
}

bool dragged_sheet::extract(const_substring type, void** out)
{
    if (type != sheet_payload_type)
        return false;
    *out = this;
    return true;
}

std::unique_ptr<drag_data> tab_rows::drag_copy_row(int row)
{
    sheet* const tab = group.tab_at(row);
    return tab ? std::make_unique<dragged_sheet>(tab, group.number, row) : nullptr;
}

SP<control> tab_rows::preview_drag(drag_data* payload)
{
    const dragged_sheet* const drag = dragged_sheet::in(payload);
    return drag ? new sheet_label(drag->dragged.get()) : nullptr;
}

void tab_rows::drag_erase_row(int row)
{
    group.list.remove_sheet(group.tab_at(row), remove_sheet_show_last_used);
}

void tab_rows::drag_insert_row(int row, drag_data* payload)
{
    const dragged_sheet* const drag = dragged_sheet::in(payload);
    if (!drag)
        return;
    sheet_list& list = group.list;
    list.add_sheet_to_group(drag->dragged, group.number, true, row);
    if (drag->origin != &list)
        list.handler->on_sheet_dropped(drag->dragged.get());
}
