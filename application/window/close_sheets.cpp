#include "application/window/close_sheets.h"

#include "application/pane/group_area.h"
#include "application/window/edit_window.h"

#include <set>

namespace
{

bool is_in(const edit_window& owner, const sheet& member)
{
    return member.list == &owner.sheets();
}

bool may_close(edit_window& owner, sheet& closing)
{
    if (!is_in(owner, closing) || !closing.can_close_will_prompt())
        return true;
    // The user must see what the question is about.
    owner.select_sheet(&closing);
    return closing.can_close(owner.get_px_window());
}

} // namespace

bool close_sheet(edit_window& owner, SP<sheet> closing, unsigned flags)
{
    const SP<control> keep = &owner;
    if (!closing)
        return true;
    const bool loses_text = closing->can_close_will_prompt() && !owner.sheets().has_other_tab(*closing);
    if (loses_text && !may_close(owner, *closing))
        return false;
    if (is_in(owner, *closing))
        owner.sheets().remove_sheet(closing, flags);
    return true;
}

void close_backwards(edit_window& owner, const std::vector<sheet*>& tabs)
{
    const SP<control> keep = &owner;
    for (SP<sheet>& tab : std::vector<SP<sheet>>(tabs.rbegin(), tabs.rend()))
    {
        // A question runs the main loop, and so ends the one before.
        owner.groups().open_batch();
        if (!close_sheet(owner, std::move(tab), remove_sheet_close | remove_sheet_show_last_used))
            return;
    }
}

bool ask_about_sheets(edit_window& owner, const std::function<bool(const sheet&)>& is_concerned)
{
    const SP<control> keep = &owner;
    std::vector<sheet*> tabs = owner.get_sheets();
    std::ranges::stable_partition(tabs, [shown = owner.get_selected_sheet(false)](sheet* tab) { return tab == shown; });
    std::set<const TextBuffer*> asked;
    for (const SP<sheet>& tab : std::vector<SP<sheet>>(tabs.begin(), tabs.end()))
        if (is_concerned(*tab) && asked.insert(&tab->get_buffer()).second && !may_close(owner, *tab))
            return false;
    return true;
}
