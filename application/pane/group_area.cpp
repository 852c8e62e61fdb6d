#include "application/pane/group_area.h"

group_area::group_area(pane_container_control::host* host, class sheet_list::handler* handler)
    : host(host), layout_control(make_sp<grid_layout_control>(&layout)), sheets_(layout_control.get())
{
    sheets_.handler = handler;
    set_layout(grid_layout());
}

pane_container_control* group_area::current_pane() const
{
    const std::vector<pane_container_control*>& panes = layout_control->get_panes();
    const auto group = size_t(sheets_.selected_group());
    return group < panes.size() ? panes[group] : nullptr;
}

sheet* group_area::sheet_to_keep_selected() const
{
    sheet* found = sheets_.get_selected_sheet(false);
    for (int group = sheets_.num_groups() - 1; !found && group >= 0; group--)
        found = sheets_.get_selected_sheet_in_group(group, false);
    return found;
}

void group_area::set_layout(const grid_layout& next)
{
    // One that goes with its pane could not finish what it has begun.
    for (size_t group = next.cells.size(); group < layout_control->get_panes().size(); group++)
        layout_control->get_panes()[group]->hide_overlay();

    const SP<sheet> selected = sheet_to_keep_selected();
    const std::vector<pane_container_control*>& panes = layout_control->get_panes();
    const size_t old_count = panes.size(), new_count = next.cells.size();
    layout = next;

    while (panes.size() < new_count)
    {
        const auto pane = make_sp<pane_container_control>(host, &sheets_, int(panes.size()));
        pane->show_tabset(tabs_shown);
        layout_control->add_managed_child(pane.get());
    }
    // Their groups still point to them, and the focus that leaves them makes the list look at its groups.
    const std::vector<SP<control>> dropped(panes.begin() + ptrdiff_t(new_count), panes.end());
    while (panes.size() > new_count)
        layout_control->remove_managed_child(panes.back());
    layout_control->mark_layout_dirty();

    std::vector<control*> containers;
    for (const pane_container_control* pane : panes)
        containers.push_back(pane->get_sheet_container());
    sheets_.setup_groups(containers);
    for (size_t group = old_count; group < new_count; group++)
        sheets_.set_group_tabset_control(int(group), panes[group]->get_tabset());

    if (selected)
        sheets_.select_sheet(selected.get(), -1, true, true);
}

void group_area::show_tabs(bool show)
{
    if (std::exchange(tabs_shown, show) == show)
        return;
    for (pane_container_control* pane : layout_control->get_panes())
        pane->show_tabset(show);
}

void group_area::begin_update()
{
    for (const pane_container_control* pane : layout_control->get_panes())
        pane->get_tabset()->animate_updates = false;
    sheets_.begin_move_sheets();
}

void group_area::end_update()
{
    sheets_.end_move_sheets();
    for (const pane_container_control* pane : layout_control->get_panes())
        pane->get_tabset()->animate_updates = true;
}

void group_area::move_sheet(sheet* moved, int group, int index)
{
    int from_group = -1, from_index = -1;
    if (!sheets_.find_sheet(moved, &from_group, &from_index) || index < 0 ||
        size_t(index) > sheets_.get_sheets_in_group(group).size())
        return;
    open_batch();
    sheets_.move_sheet(from_group, from_index, group, index, false);
}

void group_area::open_batch()
{
    if (batch.is_running())
        return;
    sheets_.begin_move_sheets();
    batch.start([this] { sheets_.end_move_sheets(); }, 0);
}
