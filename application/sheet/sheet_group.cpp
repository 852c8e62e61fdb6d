#include "application/sheet/sheet_group.h"

#include "application/sheet/sheet_list.h"

sheet_group::sheet_group(sheet_list& list, int number, SP<control> container)
    : list(list), number(number), container(std::move(container))
{}

sheet_group::~sheet_group()
{
    set_strip(nullptr);
    take_all();
}

void sheet_group::set_strip(tabset_control* next)
{
    if (strip)
        strip->set_source(nullptr);
    strip = next;
    if (strip)
        strip->set_source(&strip_rows);
    select_shown_tab();
}

int sheet_group::index_of(const sheet* tab) const
{
    const auto found = std::find(tabs.begin(), tabs.end(), tab);
    return found != tabs.end() ? int(found - tabs.begin()) : -1;
}

std::vector<sheet*> sheet_group::get_tabs() const
{
    std::vector<sheet*> all;
    all.reserve(tabs.size());
    for (const SP<sheet>& tab : tabs)
        all.push_back(tab.get());
    return all;
}

void sheet_group::insert_tab(SP<sheet> added, int index)
{
    index = std::clamp(index, 0, size());
    if (preview == added)
        preview.reset();
    tabs.insert(tabs.begin() + index, added);
    order_of_use.push_back(added.get());
    watch(added.get());
    report_insertion(index, true);
    select_shown_tab();
}

void sheet_group::move_tab(int from, int to)
{
    const SP<sheet> moved = tabs[from];
    tabs.erase(tabs.begin() + from);
    report_erasure(from, 1, false);

    to = std::clamp(to, 0, size());
    tabs.insert(tabs.begin() + to, moved);
    report_insertion(to, false);
    select_shown_tab();
}

void sheet_group::set_preview(SP<sheet> next)
{
    const SP<sheet> previous = std::exchange(preview, std::move(next));
    if (preview)
        watch(preview.get());
    let_go(previous);
}

void sheet_group::show(SP<sheet> next)
{
    if (preview != next)
        set_preview(nullptr);
    const SP<sheet> previous = std::exchange(shown, next);
    select_shown_tab();
    if (previous == next)
        return;
    let_go(previous);

    // Plugins hear of the focus that goes and comes, and may have the group show yet another sheet, or end it.
    const SP<control> frame = container;
    if (frame->first_child())
        frame->remove_child(frame->first_child());
    if (!next || !next->list || frame->first_child() || next->get_content()->parent())
        return;
    frame->add_child(next->get_content());
    next->get_view_control()->acquire_input_focus(frame.get());
}

void sheet_group::mark_used(sheet* tab)
{
    if (const auto found = std::ranges::find(order_of_use, tab); found != order_of_use.end())
        std::rotate(order_of_use.begin(), found, found + 1);
}

void sheet_group::take_out(const SP<sheet>& member, bool show_last_used)
{
    const int index = index_of(member.get());
    if (index >= 0)
    {
        tabs.erase(tabs.begin() + index);
        std::erase(order_of_use, member.get());
        report_erasure(index, 1, true);
    }
    else
        preview.reset();
    let_go(member);

    if (contains(shown.get()))
        select_shown_tab();
    else if (preview || tabs.empty())
        show(preview);
    else
        show(show_last_used || index < 0 ? order_of_use.front() : tab_at(std::max(index - 1, 0)));
}

std::vector<SP<sheet>> sheet_group::take_all()
{
    std::vector<SP<sheet>> taken = std::exchange(tabs, {});
    order_of_use.clear();
    if (!taken.empty())
        report_erasure(0, int(taken.size()), false);
    for (const SP<sheet>& tab : taken)
        let_go(tab);
    let_go(std::exchange(preview, nullptr));
    show(nullptr);
    return taken;
}

void sheet_group::watch(sheet* member)
{
    member->list = &list;
    const auto [entry, is_new] =
        watchers.try_emplace(member, [this, member] { list.on_member_changed(*this, member); });
    if (!is_new)
        return;
    entry->second.watch(&member->changed);
    list.names_.note(member);
}

void sheet_group::let_go(const SP<sheet>& former)
{
    if (!former || former == shown || contains(former.get()) || !watchers.erase(former.get()))
        return;
    former->list = nullptr;
    list.names_.forget(former.get());
}

void sheet_group::report_insertion(int index, bool animate)
{
    strip_rows.report_rows_inserted(index, 1, animate);
    side_bar_rows.report_rows_inserted(index, 1, animate);
}

void sheet_group::report_erasure(int index, int count, bool animate)
{
    strip_rows.report_rows_erased(index, count, animate);
    side_bar_rows.report_rows_erased(index, count, animate);
}

void sheet_group::select_shown_tab()
{
    if (strip)
        strip->select_tab(index_of(shown.get()), select_tab_no_notify);
}
