#include "application/window/file_replacer.h"

#include "application/find/file_search.h"
#include "application/sheet/disk_check.h"
#include "application/window/edit_window.h"
#include "application/window/results_tab.h"
#include "base/file.h"
#include "base/long_work.h"
#include "px/dialogs.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <deque>

using std::chrono::steady_clock;

namespace
{

// How long the window does nothing else.
constexpr std::chrono::milliseconds slice(8);
// What has been read comes in between the slices, and should not come all at once.
constexpr size_t max_ahead = 8;

} // namespace

struct file_replacer::job
{
    struct opened_file
    {
        std::string name;
        SP<text_sheet> tab;
    };
    // The search of the first opened file, which starts anew after an edit.
    struct search
    {
        search(const SP<TextBufferView>& view, const replacement& change)
            : edit_count(view->buffer()->editCount()),
              steps(stepsToReplaceAll(view, {}, change.find_text, change.replace_text, change.flags,
                                      [](const SelectionSet&) {}))
        {}

        // Hardly any file needs more than a slice, and a thread would take longer than its search.
        bool go_on()
        {
            if (looking)
                return looking->go_on(slice);
            const auto end = steady_clock::now() + slice;
            const time_limit limit(slice);
            steps.look();
            if (steady_clock::now() < end)
                return true;
            looking.emplace(steps.look); // anew, since the limit may have ended it
            return false;
        }

        const uint32_t edit_count;
        const SearchSteps steps;
        std::optional<sliced_work> looking;
    };

    const replacement change;
    const std::vector<std::string> files;
    size_t next = 0;
    std::deque<opened_file> opened;
    std::unique_ptr<search> looked_at;
    size_t replaced = 0;
    left_out_files left_out;
    std::vector<std::function<void()>> postponed;
};

file_replacer::file_replacer(edit_window& owner) : owner(owner) {}

file_replacer::~file_replacer() = default;

void file_replacer::start(const search_outcome& found, replacement change)
{
    if (found.matches == 0)
        return;
    const SP<control> keep = &owner;
    const std::string files = zevur::counted(found.files.size(), "file", "files");
    const std::string question = "Replace " + zevur::counted(found.matches, "match", "matches") + " in " + files + "?" +
                                 found.left_out.summary();
    if (!px_show_message_ok_cancel(owner.get_px_window(), question.c_str(), "Replace", "Replace"))
        return;
    stop(); // a plugin may have been answered too
    running = std::make_shared<job>(std::move(change), found.files);
    // After a kill this is the last line, and tells why only some of the files have changed.
    append_to_results(owner, "Replacing in " + files);
    go_on();
}

bool file_replacer::stop()
{
    if (!running)
        return false;
    running->postponed.clear();
    finish(", and then stopped");
    return true;
}

bool file_replacer::may_be_stopped()
{
    if (!running)
        return true;
    const SP<control> keep = &owner;
    const std::string question = "Replacing in " + zevur::counted(running->files.size(), "file", "files") +
                                 " is not done yet.\nDo you want to stop it?";
    if (!px_show_message_ok_cancel(owner.get_px_window(), question.c_str(), "Replace", "Stop Replacing"))
        return false;
    stop();
    return true;
}

bool file_replacer::postpone(std::function<void()> request)
{
    if (running)
        running->postponed.push_back(std::move(request));
    return running != nullptr;
}

void file_replacer::go_on_soon()
{
    next_slice.start([this] { go_on(); }, 0);
}

// Plugins hear of each change. They may stop the job and close the window, or run the main loop and with it this.
void file_replacer::go_on()
{
    const SP<control> keep = &owner;
    const std::shared_ptr<job> current = running;
    if (!current || !owner.get_window())
        return running.reset();

    const auto end = steady_clock::now() + slice;
    bool can_go_on = true;
    owner.sheets().begin_move_sheets();
    while (can_go_on && running == current && steady_clock::now() < end)
        can_go_on = take_step(*current);
    owner.sheets().end_move_sheets();
    if (running != current)
        return;

    if (current->opened.empty() && current->next == current->files.size())
        return finish("");
    const size_t done = current->replaced + current->left_out.count();
    NotificationManager::instance()->statusMessage("Replacing in " +
                                                   zevur::counted(current->files.size(), "file", "files") + ", " +
                                                   std::to_string(done) + " done (Escape stops it)");
    if (can_go_on)
        go_on_soon();
}

// False when there is nothing to do, or not before another file has been read, which then calls.
bool file_replacer::take_step(job& current)
{
    if (current.next < current.files.size() && current.opened.size() < max_ahead)
    {
        open_next(current);
        return true;
    }
    return !current.opened.empty() && replace_in_first(current);
}

void file_replacer::open_next(job& current)
{
    const std::string& name = current.files[current.next++];
    SP<text_sheet> tab = owner.find_open_file(name);
    if (tab)
    {
        owner.sheets().promote_transient_sheet(tab.get());
        tab->disk().catch_up();
    }
    else if (file_exists(name.c_str()))
    {
        tab = owner.create_text_sheet();
        tab->open_file(name, FileEncoding::Undefined);
        owner.sheets().add_sheet_to_group(tab, -1, false, -1);
    }
    else
        return current.left_out.add(name, "gone meanwhile");
    current.opened.push_back({ name, std::move(tab) });
}

bool file_replacer::replace_in_first(job& current)
{
    const SP<text_sheet> tab = current.opened.front().tab;
    const SP<TextBufferView> view = tab->get_view();
    if (tab->list && view->buffer()->isReading())
    {
        const auto call = [this, read_for = std::weak_ptr(running)] {
            if (!read_for.expired())
                go_on_soon();
        };
        view->buffer()->addFileLoadedCallback(this, call, false);
        return false;
    }

    if (tab->list && (!current.looked_at || current.looked_at->edit_count != view->buffer()->editCount()))
    {
        current.looked_at.reset();
        current.looked_at = std::make_unique<job::search>(view, current.change);
    }
    if (tab->list && !current.looked_at->go_on())
        return true;

    const std::string name = std::move(current.opened.front().name);
    current.opened.pop_front();
    const std::unique_ptr<job::search> search = std::move(current.looked_at);
    if (!tab->list)
        current.left_out.add(name, "closed meanwhile");
    else if (view->buffer()->isReadOnly())
        current.left_out.add(name, "that cannot be changed");
    else if (search->steps.finish())
        ++current.replaced;
    else // the status bar says why
        current.left_out.add(name, "without a match", toUtf8(NotificationManager::instance()->statusMessage()).c_str());
    return true;
}

void file_replacer::finish(const char* how)
{
    const std::shared_ptr<job> done = std::exchange(running, nullptr);
    const std::string all = zevur::counted(done->files.size(), "file", "files");
    const std::string part = done->replaced == done->files.size() ? "" : std::to_string(done->replaced) + " of ";
    const std::string outcome = "Replaced in " + part + all + how + done->left_out.summary();
    append_to_results(owner, outcome);
    NotificationManager::instance()->statusMessage(outcome);
    // A kill while many files are saved is to leave the tabs and the outcome.
    owner.services().windows->auto_save_required_now();
    const auto go_on_with_requests = [this, done] {
        const SP<control> keep = &owner;
        for (const std::function<void()>& request : done->postponed)
            request();
    };
    next_slice.start(go_on_with_requests, 0);
}
