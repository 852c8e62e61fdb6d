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

    // Asks first.
    void start(const search_outcome& found, replacement change);

    // What has been replaced stays. False when no job is under way.
    bool stop();
    // For what would end the job half-way, such as a quit: asks whether to stop it. True when there is none any more.
    [[nodiscard]] bool may_be_stopped();
    // For what needs all the files, such as saving them: runs it when the job has come to its end, unless it is stopped
    // before. False when there is none, and the caller is to go on.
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
