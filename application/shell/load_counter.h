#pragma once

#include <functional>

// Counts the loads that are under way, and tells when the last has finished. A load that starts others adds them before
// it finishes itself, so that this happens only once.
class load_counter
{
public:
    explicit load_counter(std::function<void()> on_all_finished) : on_all_finished(std::move(on_all_finished)) {}

    // Answers the function that the load calls, once, when it has finished.
    [[nodiscard]] std::function<void()> add()
    {
        pending++;
        return [this] { callback_finished(); };
    }

private:
    void callback_finished()
    {
        if (--pending == 0)
            on_all_finished();
    }

    const std::function<void()> on_all_finished;
    unsigned pending = 0;
};
