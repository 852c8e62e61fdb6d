#include "application/window/replace_in_files.h"

#include "application/find/file_search.h"
#include "application/sheet/disk_check.h"
#include "base/clock.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/string_util.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// How long the window does nothing else, and then waits for files that are being read.
constexpr int slice_ms = 8;
constexpr int pause_ms = 5;
// What has been read comes in between the slices, and should not come all at once.
constexpr size_t max_reads = 50;

// Works through the files in slices, behind whatever the user does meanwhile.
class replacing : public std::enable_shared_from_this<replacing>
{
public:
    replacing(SP<edit_window::reference> window, replacement change, std::vector<std::string> files)
        : window(std::move(window)), change(std::move(change)), files(std::move(files))
    {}

    void go_on();

private:
    bool take_step(edit_window& w);
    bool replace_in_one_read();
    void open_next(edit_window& w);
    void report() const;

    const SP<edit_window::reference> window;
    const replacement change;
    const std::vector<std::string> files;
    size_t next = 0;
    std::vector<SP<text_sheet>> being_read;
};

void replacing::go_on()
{
    const SP<edit_window> w = window->window;
    if (!w || !w->get_window())
        return;

    const int64_t end = time_now_milliseconds() + slice_ms;
    bool has_more = true;
    w->sheets().begin_move_sheets();
    while (has_more && time_now_milliseconds() < end)
        has_more = take_step(*w);
    w->sheets().end_move_sheets();

    report();
    if (has_more || !being_read.empty())
        px_set_timeout([job = shared_from_this()] { job->go_on(); }, has_more ? 0 : pause_ms);
}

// False when there is nothing to do before another file has been read.
bool replacing::take_step(edit_window& w)
{
    if (replace_in_one_read())
        return true;
    if (next == files.size() || being_read.size() == max_reads)
        return false;
    open_next(w);
    return true;
}

bool replacing::replace_in_one_read()
{
    const auto is_read = [](const SP<text_sheet>& tab) { return !tab->get_buffer().isReading(); };
    const auto found = std::ranges::find_if(being_read, is_read);
    if (found == being_read.end())
        return false;
    const SP<text_sheet> tab = std::move(*found);
    being_read.erase(found);
    // Unless it has been closed meanwhile.
    if (tab->list)
        replaceAll(SP(tab->get_view()), {}, change.find_text, change.replace_text, change.flags);
    return true;
}

void replacing::open_next(edit_window& w)
{
    const std::string& name = files[next++];
    SP<text_sheet> tab = w.find_open_file(name);
    if (tab)
    {
        w.sheets().promote_transient_sheet(tab.get());
        tab->disk().catch_up();
    }
    // An untitled document may have been closed since the search.
    else if (name.starts_with('/'))
    {
        tab = w.create_text_sheet();
        tab->open_file(name, FileEncoding::Undefined);
        w.sheets().add_sheet_to_group(tab, -1, false, -1);
    }
    if (tab)
        being_read.push_back(tab);
}

void replacing::report() const
{
    const size_t done = next - being_read.size();
    const std::string all = zevur::counted(files.size(), "file", "files");
    NotificationManager::instance()->statusMessage(
        done == files.size() ? "Replaced in " + all : "Replacing in " + all + ", " + std::to_string(done) + " done");
}

} // namespace

void replace_in_files(const SP<edit_window::reference>& window, const search_outcome& found, const replacement& change)
{
    if (found.matches == 0 || !window->window)
        return;
    const std::string question = "Replace " + zevur::counted(found.matches, "match", "matches") + " in " +
                                 zevur::counted(found.files.size(), "file", "files") + "?";
    if (px_show_message_ok_cancel(window->window->get_px_window(), question.c_str(), "Replace", "Replace"))
        std::make_shared<replacing>(window, change, found.files)->go_on();
}
