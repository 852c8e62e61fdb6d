#include "application/window/replace_in_files.h"

#include "application/find/file_search.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "zuradev/core/string_util.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

struct replacing
{
    SP<edit_window::reference> window;
    replacement change;
    std::vector<std::string> files;
    size_t next = 0;
};

void replace_when_read(text_sheet* tab, const replacement& change)
{
    const auto run = [tab, change] {
        replaceAll(SP(tab->get_view()), {}, change.find_text, change.replace_text, change.flags);
    };
    // A sheet drops the callbacks under its tag when it goes.
    if (tab->get_buffer().isReading())
        tab->get_buffer().addFileLoadedCallback(tab, run, false);
    else
        run();
}

// One file on each turn of the main loop, so that the window goes on answering.
void replace_in_next_file(const std::shared_ptr<replacing>& job)
{
    const SP<edit_window> window = job->window->window;
    if (!window || !window->get_window() || job->next == job->files.size())
        return;
    // An untitled document may have been closed since the search.
    if (const std::string& name = job->files[job->next++]; name.starts_with('/') || window->find_open_file(name))
        replace_when_read(window->open_file(name, FileEncoding::Undefined, -1, 0).get(), job->change);
    px_set_timeout([job] { replace_in_next_file(job); }, 0);
}

} // namespace

void replace_in_files(const SP<edit_window::reference>& window, const search_outcome& found, const replacement& change)
{
    if (found.matches == 0 || !window->window)
        return;
    const std::string question = "Replace " + zevur::counted(found.matches, "match", "matches") + " in " +
                                 zevur::counted(found.files.size(), "file", "files") + "?";
    if (px_show_message_ok_cancel(window->window->get_px_window(), question.c_str(), "Replace", "Replace"))
        replace_in_next_file(std::make_shared<replacing>(replacing{ window, change, found.files }));
}
