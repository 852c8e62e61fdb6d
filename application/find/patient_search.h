#pragma once

#include "zuradev/ui/text/editing/find_replace.h"

#include <chrono>
#include <memory>

// Does one search at a time, while the window responds. A search ends without a result when its document changes, and
// when another begins.
class patient_search
{
public:
    patient_search();
    ~patient_search();

    // Told whether anything was found, once the search has come to its end.
    using listener = std::function<void(bool found)>;

    // What takes no longer than at_once is done when this returns. The rest is done between the window's events.
    void start(const SP<TextBufferView>& view, SearchSteps steps, std::chrono::milliseconds at_once, listener told);
    // Searches on for at most so long, while the window waits.
    void hurry(std::chrono::milliseconds most);
    void stop() { running.reset(); }

    bool is_running() const { return running != nullptr; }

private:
    struct search;

    void go_on_later();
    void give_up(const char* message);

    std::shared_ptr<search> running; // its timer holds it weakly
};
