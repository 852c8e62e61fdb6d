#pragma once

#include "px/timer.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class edit_window;
struct search_outcome;

// The flags are those of find_replace.h.
struct replacement
{
    std::wstring find_text;
    std::wstring replace_text;
    unsigned flags;
};

// Replaces in the files that a search has found, one after another, while the window answers. Each opens behind the
// present tab, and nothing is saved. A window has one of these, for one such job at a time. How far the job is stands
// in the status bar, and what has come of it also at the end of the results.
class file_replacer
{
public:
    explicit file_replacer(edit_window& owner);
    ~file_replacer();

    // Begins the job, if the user agrees.
    void start(const search_outcome& found, replacement change);

    // Ends the job; what has been replaced stays. False when there is none.
    bool stop();
    // To be called before what would end the job half-way, such as a quit. Asks whether to stop the job, and answers
    // whether there is none any more.
    [[nodiscard]] bool may_be_stopped();
    // Has a request that needs all the files, such as saving them, run at the end of the job, unless that is stopped
    // before. False when there is no job: then the caller does it at once.
    [[nodiscard]] bool postpone(std::function<void()> request);

    bool is_running() const { return running != nullptr; }

private:
    struct job;

    void go_on();
    void go_on_soon();
    bool take_step(job& current);
    void open_next(job& current);
    bool replace_in_first(job& current);
    void finish(const char* how);

    edit_window& owner;
    std::shared_ptr<job> running;
    px_timer next_slice;
};
