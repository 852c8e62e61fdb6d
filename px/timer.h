#pragma once

#include "px/main_queue.h"

#include <memory>

// Runs one function at a time after a delay, as px_set_timeout does, and not at all when the timer is gone by then. A
// member that is declared like any other so keeps what is due from running on a dead owner. For the main thread.
class px_timer
{
public:
    px_timer() = default;
    px_timer(const px_timer&) = delete;
    px_timer& operator=(const px_timer&) = delete;

    // A function that was still to run is dropped.
    void start(std::function<void()> function, int ms)
    {
        pending = std::make_shared<run>(run{ this, std::move(function) });
        px_set_timeout(
            [latest = std::weak_ptr(pending)] {
                // Held by this call, since the function may start or delete the timer.
                if (const auto due = latest.lock())
                {
                    due->timer->pending.reset();
                    due->function();
                }
            },
            ms);
    }

    // False again when the function begins.
    bool is_running() const { return pending != nullptr; }
    void stop() { pending.reset(); }

private:
    struct run
    {
        px_timer* timer;
        std::function<void()> function;
    };

    std::shared_ptr<run> pending;
};
