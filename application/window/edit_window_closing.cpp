#include "application/panel/status_bar.h"
#include "application/sheet/disk_check.h"
#include "application/sheet/text_sheet.h"
#include "application/window/close_sheets.h"
#include "application/window/edit_window.h"
#include "application/window/file_replacer.h"
#include "application/window/window_find.h"
#include "application/window/window_folders.h"
#include "application/window/window_project.h"
#include "base/clock.h"
#include "ui/model/history_list.h"
#include "ui/settings/setting_or.h"
#include "ui/window/window.h"
#include "zuradev/core/string_util.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

constexpr unsigned close_and_show_last_used = remove_sheet_close | remove_sheet_show_last_used;
constexpr int64_t save_report_ms = 200;

// Dialogs and plugins run during a save, and may close any of them.
std::vector<SP<sheet>> held(const std::vector<sheet*>& sheets)
{
    return { sheets.begin(), sheets.end() };
}

std::vector<SP<sheet>> all_sheets(const edit_window& w)
{
    std::vector<SP<sheet>> members = held(w.get_sheets());
    std::ranges::copy(w.sheets().get_transient_sheets(), std::back_inserter(members));
    return members;
}

// A file that another program has taken away does not come back because some other document is saved.
bool is_for_saving(const SP<sheet>& tab)
{
    return tab->list && tab->is_dirty() && !as_text_sheet(tab.get())->disk().is_merely_gone();
}

// A refused question is about that file alone, and leaves no error.
bool was_refused(const sheet& unsaved)
{
    return !unsaved.get_file_path().empty() && unsaved.get_buffer().saveError().empty();
}

// Whoever has asked for it, such as a build, needs all the files as soon as it returns. So while the disk takes its
// time for thousands of them, the window can only say how far that is.
void save_each(edit_window& w, bool (*is_wanted)(const SP<sheet>&), bool (*is_passed_over)(const sheet& unsaved))
{
    const SP<control> keep = &w;
    const std::vector<SP<sheet>> tabs = held(w.get_sheets());
    const std::string all = zevur::counted(size_t(std::ranges::count_if(tabs, is_wanted)), "file", "files");
    size_t saved = 0;
    bool has_reported = false;
    int64_t last_report = time_now_milliseconds();
    for (const SP<sheet>& tab : tabs)
    {
        if (!is_wanted(tab))
            continue;
        if (tab->save(w.get_px_window()))
            saved++;
        else if (!is_passed_over(*tab))
            break;
        if (const int64_t now = time_now_milliseconds(); now - last_report >= save_report_ms)
        {
            w.get_status_bar().show_at_once("Saving " + all + ", " + std::to_string(saved) + " done");
            last_report = now;
            has_reported = true;
        }
    }
    if (has_reported)
        w.get_status_bar().show_message("Saved " + zevur::counted(saved, "file", "files"));
}

} // namespace

void edit_window::save_all()
{
    if (replacer().postpone([this] { save_all(); }))
        return;
    save_each(*this, is_for_saving, was_refused);
}

void edit_window::save_all_named()
{
    const auto is_named = [](const SP<sheet>& tab) { return is_for_saving(tab) && !tab->get_file_path().empty(); };
    save_each(*this, is_named, [](const sheet&) { return true; });
}

void edit_window::close_file()
{
    close_sheet(*this, get_selected_sheet(true), close_and_show_last_used);
}

void edit_window::close()
{
    if (sheets().size() == 0 && sheets().get_transient_sheets().empty())
        close_window();
    else
        close_file();
}

void edit_window::close_by_index(int group, int index)
{
    close_sheet(*this, sheets().get_sheet_by_index(group, index), close_and_show_last_used);
}

void edit_window::close_others_by_index(int group, int index)
{
    std::vector<sheet*> others = get_sheets_in_group(group);
    std::erase(others, sheets().get_sheet_by_index(group, index));
    close_backwards(*this, others);
}

void edit_window::close_to_right_by_index(int group, int index)
{
    const std::vector<sheet*> tabs = get_sheets_in_group(group);
    const int64_t first = std::clamp<int64_t>(int64_t(index) + 1, 0, std::ssize(tabs));
    close_backwards(*this, { tabs.begin() + first, tabs.end() });
}

void edit_window::close_by_indices(const std::vector<std::pair<int, int>>& tabs)
{
    const SP<control> keep = hold();
    std::vector<SP<sheet>> named;
    for (const auto& [group, index] : tabs)
        named.push_back(sheets().get_sheet_by_index(group, index));
    for (SP<sheet>& tab : named)
        close_sheet(*this, std::move(tab), remove_sheet_close);
}

void edit_window::close_all()
{
    // The groups from the first on, and the tabs of each from the last.
    std::vector<sheet*> tabs;
    for (int group = num_groups() - 1; group >= 0; group--)
        std::ranges::copy(get_sheets_in_group(group), std::back_inserter(tabs));
    close_backwards(*this, tabs);
}

void edit_window::close_window()
{
    const SP<control> keep = hold();
    // It may close by other means while the user is asked.
    if (get_px_window() && get_window()->can_close() && get_px_window())
        get_window()->close();
}

bool edit_window::can_close(bool hot_exit, session_data what)
{
    const SP<control> keep = hold();
    if (!replacer().may_be_stopped())
        return false;
    if (!project().write_workspace(what) || !hot_exit || what != open_files_and_contents)
        return ask_about_sheets(*this, [](const sheet&) { return true; });
    if (!can_close_oversized_sheets())
        return false;
    run_close_callbacks_of_finished();
    return true;
}

bool edit_window::can_close_oversized_sheets()
{
    return ask_about_sheets(*this, [](const sheet& tab) { return !tab.fits_in_session(); });
}

void edit_window::run_close_callbacks()
{
    for (const SP<sheet>& member : all_sheets(*this))
        as_text_sheet(member.get())->run_on_close_callbacks();
}

void edit_window::run_close_callbacks_of_finished()
{
    for (const SP<sheet>& member : all_sheets(*this))
        as_text_sheet(member.get())->run_on_close_callbacks_if_finished();
}

void edit_window::on_pre_close(sheet* closing)
{
    file_history().commit_entry(closing->get_file_path());
    finder().forget(*closing);
    as_text_sheet(closing)->run_on_close_callbacks();
    if (zuradev_text_control::handler* plugins = as_text_sheet(closing)->get_text_control()->get_handler())
        plugins->on_close();
}

void edit_window::on_post_close(sheet*)
{
    if (sheets().size() == 0 && folders().empty() &&
        setting_or(*services().preferences, "close_windows_when_empty", false))
        close_window();
}
