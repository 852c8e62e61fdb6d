#include "application/sheet/sheet_list.h"

#include "application/sheet/disk_check.h"
#include "application/sheet/open_files_section.h"
#include "application/sheet/sheet_group.h"
#include "application/sheet/text_sheet.h"
#include "ui/control/focus_path.h"
#include "ui/model/notifications.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

sheet_list::sheet_list(control* layout_control)
    : layout_control(layout_control), open_files(std::make_unique<open_files_section>(*this))
{
    // The editor writes files itself: documents, perhaps from another window, and others such as settings.
    const auto on_written = [this](const value& details) { did_write_file(details); };
    subscribe_to_notifications(this, "did_write_file", on_written);
    subscribe_to_notifications(this, "did_write_other_file", on_written);
    g_on_file_written = [](const char* path) {
        post_async_notification("did_write_other_file", value_map{ { "file", path } });
    };
}

sheet_list::~sheet_list()
{
    unsubscribe_from_notifications(this);
    for (const auto& group : std::exchange(groups, {}))
        remove_source(&group->get_side_bar_rows(), false);
}

// Groups.

void sheet_list::setup_groups(const std::vector<control*>& containers)
{
    assert(!containers.empty());
    std::vector<SP<sheet>> homeless;
    while (groups.size() > containers.size())
    {
        remove_source(&groups.back()->get_side_bar_rows(), false);
        const std::unique_ptr<sheet_group> dropped = std::move(groups.back());
        groups.pop_back();
        const std::vector<SP<sheet>> tabs = dropped->take_all();
        homeless.insert(homeless.begin(), tabs.begin(), tabs.end());
    }
    while (groups.size() < containers.size())
    {
        groups.push_back(std::make_unique<sheet_group>(*this, num_groups(), containers[groups.size()]));
        add_source(&groups.back()->get_side_bar_rows(), false);
    }

    for (const auto& group : groups)
        group->get_side_bar_rows().set_parent_name(groups.size() == 1 ? "OPEN FILES"
                                                                      : "GROUP " + std::to_string(group->number + 1));
    open_files->expand_groups();
    for (const SP<sheet>& tab : homeless)
        add_sheet_to_group(tab, num_groups() - 1, false, -1);
    report_selected_sheet();
}

void sheet_list::set_group_tabset_control(int group, tabset_control* strip)
{
    groups[group]->set_strip(strip);
}

int sheet_list::selected_group() const
{
    if (const control* const pane = layout_control->focused_child())
        for (const auto& group : groups)
            if (group->container->parent() == pane)
                return group->number;
    return 0;
}

void sheet_list::focus_group(int group)
{
    sheet* const front = get_front_sheet_in_group(group);
    if (front && front == groups[group]->get_shown())
        front->focus();
    else if (front)
        select_sheet(front, group, true, false);
    else if (const sheet_group* const empty = find_group(group))
        empty->container->acquire_input_focus();
}

tabset_control* sheet_list::get_group_tabset(int group) const
{
    return find_group(group) ? groups[group]->get_strip() : nullptr;
}

std::vector<sheet*> sheet_list::get_sheets_in_group(int group) const
{
    return find_group(group) ? groups[group]->get_tabs() : std::vector<sheet*>();
}

sheet_group* sheet_list::find_group(int index) const
{
    return index >= 0 && index < num_groups() ? groups[index].get() : nullptr;
}

sheet_group& sheet_list::group_or_selected(int index) const
{
    return *groups[find_group(index) ? index : selected_group()];
}

sheet_group* sheet_list::group_of(const sheet* member) const
{
    const auto found = std::ranges::find_if(groups, [&](const auto& group) { return group->contains(member); });
    return found != groups.end() ? found->get() : nullptr;
}

// Questions.

int sheet_list::size() const
{
    int tabs = 0;
    for (const auto& group : groups)
        tabs += group->size();
    return tabs;
}

std::vector<sheet*> sheet_list::get_sheets() const
{
    std::vector<sheet*> all;
    for (const auto& group : groups)
        std::ranges::copy(group->get_tabs(), std::back_inserter(all));
    return all;
}

std::vector<sheet*> sheet_list::get_transient_sheets() const
{
    std::vector<sheet*> all;
    for (const auto& group : groups)
        if (group->get_preview())
            all.push_back(group->get_preview());
    return all;
}

sheet* sheet_list::get_transient_sheet_in_group(int group) const
{
    return find_group(group) ? groups[group]->get_preview() : nullptr;
}

std::vector<sheet*> sheet_list::get_sheets_in_group_by_mru(int group) const
{
    return find_group(group) ? groups[group]->get_order_of_use() : std::vector<sheet*>();
}

sheet* sheet_list::get_sheet_by_index(int group, int index) const
{
    return find_group(group) ? groups[group]->tab_at(index) : nullptr;
}

sheet* sheet_list::get_selected_sheet(bool preview_counts) const
{
    return get_selected_sheet_in_group(selected_group(), preview_counts);
}

sheet* sheet_list::get_selected_sheet_in_group(int group, bool preview_counts) const
{
    const sheet_group* const found = find_group(group);
    if (!found)
        return nullptr;
    sheet* const shown = found->get_shown();
    return found->index_of(shown) >= 0 || (preview_counts && shown == found->get_preview()) ? shown : nullptr;
}

sheet* sheet_list::get_front_sheet_in_group(int group) const
{
    sheet* const preview = get_transient_sheet_in_group(group);
    return preview ? preview : get_selected_sheet_in_group(group, true);
}

sheet* sheet_list::get_sheet_for_view_control(const control* view_control) const
{
    for (const std::vector<sheet*>& kind : { get_sheets(), get_transient_sheets() })
        if (const auto found = std::ranges::find(kind, view_control, &sheet::get_view_control); found != kind.end())
            return *found;
    return nullptr;
}

bool sheet_list::find_sheet(const sheet* wanted, int* group, int* index) const
{
    const sheet_group* const home = group_of(wanted);
    if (!home)
        return false;
    *group = home->number;
    *index = home->index_of(wanted);
    return true;
}

int sheet_list::group_index_for_sheet(const sheet* wanted) const
{
    const sheet_group* const home = group_of(wanted);
    return home ? home->number : -1;
}

bool sheet_list::has_other_tab(const sheet& member) const
{
    return std::ranges::any_of(get_sheets(), [&](const sheet* other) {
        return other != &member && &other->get_buffer() == &member.get_buffer();
    });
}

// Adding.

void sheet_list::add_sheet_to_group(SP<sheet> added, int group, bool select, int index)
{
    sheet_group& home = group_or_selected(group);
    if (index < 0)
    {
        const int current = select ? home.index_of(home.get_shown()) : -1;
        index = current >= 0 ? current + 1 : home.size();
    }
    home.insert_tab(added, index);
    if (select)
        select_in(home, added.get(), true);
    else if (!home.get_shown())
        home.show(added);
    report_change(added.get());
}

void sheet_list::add_transient_sheet_to_group(SP<sheet> added, int group)
{
    // What is typed from now on is for the preview, and its pane sees to that.
    if (!keys_stay)
        group_or_selected(group).container->acquire_input_focus();
    sheet_group& home = group_or_selected(group);
    home.set_preview(std::move(added));
    home.preview_keeps_focus = keys_stay;
    show_preview_when_read(home);
}

// An empty page between two previews would flicker.
void sheet_list::show_preview_when_read(sheet_group& group)
{
    sheet* const preview = group.get_preview();
    if (preview == group.get_shown() || preview->get_buffer().isReading())
        return;
    const keep_focus as_asked_for(*this, group.preview_keeps_focus);
    select_in(group, preview, false);
}

void sheet_list::promote_transient_sheet(sheet* preview)
{
    if (sheet_group* const home = group_of(preview); home && home->get_preview() == preview)
        promote(*home, preview);
}

void sheet_list::promote(sheet_group& group, sheet* preview)
{
    const SP<sheet> held = preview;
    group.insert_tab(preview, group.size());
    if (!group.contains(group.get_shown()))
        group.show(preview);
    else if (group.get_shown() == preview)
    {
        if (freeze_count == 0)
            group.mark_used(preview);
        select_row_of(preview);
    }
    report_change(preview);
}

// Selecting.

void sheet_list::select_sheet(sheet* wanted, int group, bool, bool update_stack)
{
    if (sheet_group* const home = group_of(wanted))
        select_in(*home, wanted, update_stack);
    else if (wanted)
        add_transient_sheet_to_group(wanted, group);
}

void sheet_list::select_sheet(int group, int index)
{
    select_sheet(get_sheet_by_index(group, index), group, true, true);
}

void sheet_list::select_in(sheet_group& group, sheet* wanted, bool update_stack)
{
    const SP<sheet> held = wanted;
    const uint32_t reported_view = last_report.view_id;
    if (update_stack && freeze_count == 0)
        group.mark_used(wanted);

    // From here on plugins run. They may select another sheet, close this one or end its group, so the report comes
    // last and tells of what is on display then.
    group.show(wanted);
    give_focus(wanted);
    report_selected_sheet();
    if (last_report.view_id == reported_view)
        select_row_of(wanted);
}

void sheet_list::give_focus(sheet* shown)
{
    if (!shown->get_content()->parent())
        return;
    if (!keys_stay)
        return shown->focus();
    // It gets them once whoever has them lets go of them.
    control* highest = shown->get_content();
    while (!is_on_focus_path(highest->parent()))
        highest = highest->parent();
    shown->get_view_control()->acquire_input_focus(highest);
}

void sheet_list::select_row_of(sheet* selected)
{
    open_files->follow(selected);
    if (group_of(selected))
        handler->on_sheet_row_selected(selected);
}

void sheet_list::freeze_stack(bool freeze)
{
    freeze_count = std::max(freeze_count + (freeze ? 1 : -1), 0);
    if (freeze_count == 0)
        groups[selected_group()]->mark_used(get_selected_sheet(true));
}

// Moving and removing.

void sheet_list::begin_move_sheets()
{
    for (const auto& group : groups)
        if (tabset_control* const strip = group->get_strip())
        {
            strip->begin_update();
            strips_in_batch.push_back(strip);
        }
}

void sheet_list::move_sheet(int from_group, int from_index, int to_group, int to_index, bool select)
{
    const SP<sheet> moved = get_sheet_by_index(from_group, from_index);
    if (!moved || !find_group(to_group) || to_index < 0)
        return;

    const bool was_shown = groups[from_group]->get_shown() == moved.get();
    if (from_group == to_group)
        groups[from_group]->move_tab(from_index, to_index);
    else
    {
        groups[from_group]->take_out(moved, true);
        add_sheet_to_group(moved, to_group, false, to_index);
    }

    if (sheet_group* const home = group_of(moved.get()); home && select)
        select_in(*home, moved.get(), true);
    else if (home && was_shown)
        home->show(moved);
    report_change(moved.get());
    open_files->select_only(get_selected_sheet(true));
}

void sheet_list::end_move_sheets()
{
    for (const SP<tabset_control>& strip : std::exchange(strips_in_batch, {}))
        strip->end_update();
}

void sheet_list::remove_sheet(SP<sheet> removed, unsigned flags)
{
    const bool closes = flags & remove_sheet_close;
    if (closes && group_of(removed.get()))
        handler->on_pre_close(removed.get());
    sheet_group* const home = group_of(removed.get());
    if (!home)
        return;

    const int group = home->number;
    home->take_out(removed, flags & remove_sheet_show_last_used);
    if (closes)
        leave_if_empty(group);
    if (sheet* const shown = get_selected_sheet_in_group(group, false); shown && freeze_count == 0)
        groups[group]->mark_used(shown);
    report_change(removed.get());
    if (!closes)
        return;
    handler->on_post_close(removed.get());
    handler->on_auto_save_required_now(removed.get());
}

// For a group that has lost a sheet. The nearest one that still shows something takes its place.
void sheet_list::leave_if_empty(int group)
{
    if (group != selected_group() || groups[group]->get_shown())
        return;
    const sheet_group* nearest = nullptr;
    for (const auto& other : groups)
        if (other->get_shown() && (!nearest || std::abs(other->number - group) < std::abs(nearest->number - group)))
            nearest = other.get();
    if (nearest)
        nearest->get_shown()->get_view_control()->acquire_input_focus(layout_control);
}

void sheet_list::remove_all_sheets()
{
    std::vector<SP<sheet>> all;
    for (const std::vector<sheet*>& kind : { get_sheets(), get_transient_sheets() })
        all.insert(all.end(), kind.begin(), kind.end());
    for (const SP<sheet>& closing : all)
        if (group_of(closing.get()))
            handler->on_pre_close(closing.get());

    for (int group = 0; group < num_groups(); ++group)
        groups[group]->take_all();
    if (!all.empty())
        report_change(all.back().get());
}

// Events.

void sheet_list::on_member_changed(sheet_group& group, sheet* member)
{
    const SP<sheet> held = member;
    names_.note(member);
    if (group.index_of(member) >= 0)
        return report_change(member);
    // An unsaved text that only a preview shows must not go with it.
    if (member->is_dirty() && member == group.get_shown() && !has_other_tab(*member))
        return promote(group, member);
    if (member == group.get_preview())
        show_preview_when_read(group);
    report_selected_sheet();
}

void sheet_list::did_write_file(const value& details) const
{
    if (std::string file; get_child(details, "file", &file))
        for (sheet* const member : names_.get_sheets_of_file(file))
            as_text_sheet(member)->disk().did_write_file();
}

void sheet_list::report_change(sheet* cause)
{
    report_selected_sheet();
    handler->on_auto_save_required(cause);
}

void sheet_list::report_selected_sheet()
{
    const SP<sheet> shown = get_selected_sheet(true);
    // The preview before the one that is being read is still on display.
    if (const sheet_group* const group = find_group(selected_group()); group && !shown && group->get_shown())
        return;
    report now;
    if (shown)
        now = { shown->get_view()->objectId, shown->get_name(), shown->get_name_disambiguator(), shown->get_file_path(),
                shown->is_dirty() };
    if (now == last_report)
        return;

    const bool is_another = now.view_id != last_report.view_id;
    last_report = std::move(now);
    handler->on_sheet_changed(shown.get());
    if (is_another)
        select_row_of(shown.get());
}

// The side bar.

void sheet_list::set_tree(tree_control* tree)
{
    open_files->tree = tree;
}

table_control_handler* sheet_list::get_row_handler()
{
    return open_files.get();
}

void sheet_list::expand_groups()
{
    open_files->expand_groups();
    open_files->select_only(get_selected_sheet(true));
}
