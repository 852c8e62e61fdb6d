#include "application/window/close_sheets.h"

#include "application/pane/group_area.h"
#include "application/sheet/text_sheet.h"
#include "application/window/edit_window.h"
#include "px/awaited_work.h"
#include "px/input_client.h"
#include "px/window.h"
#include "zuradev/ui/control/text_control.h"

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

bool close_now(edit_window& owner, const SP<sheet>& closing, unsigned flags)
{
    const SP<control> keep = &owner;
    const bool loses_text = closing->can_close_will_prompt() && !owner.sheets().has_other_tab(*closing);
    if (loses_text && !may_close(owner, *closing))
        return false;
    if (is_in(owner, *closing))
        owner.sheets().remove_sheet(closing, flags);
    return true;
}

} // namespace

bool close_sheet(edit_window& owner, SP<sheet> closing, unsigned flags)
{
    if (!closing)
        return true;
    const px_input_client* text = as_text_sheet(closing.get())->get_text_control();
    if (!px_has_typing_waiting(text) && !px_is_work_awaited(text))
        return close_now(owner, closing, flags);
    // The question comes later. Whoever has gone on to another document or window by then is not to be torn out of it.
    const SP<edit_window> held = &owner;
    owner.select_sheet(closing.get());
    px_run_after_typing([held, closing, flags] {
        if (px_has_input_focus(held->get_px_window()) && held->get_selected_sheet(true) == closing.get())
            close_now(*held, closing, flags);
    });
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
