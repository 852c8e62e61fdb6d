#pragma once

#include "px/timer.h"

#include <cstdint>

// Decides when the session is saved while the editor runs: soon after a change, but not after each one.
class auto_saver
{
public:
    static constexpr int usual_delay_ms = 30'000;

    explicit auto_saver(std::function<void()> save, int delay_ms = usual_delay_ms);

    // Have the session saved: within the delay; on the next turn of the main loop.
    void auto_save_required();
    void auto_save_required_now();

    // While this is set, requests are ignored and the timer does nothing.
    bool suspended = false;

private:
    void post_auto_save(int ms);
    void auto_save();

    const std::function<void()> save;
    const int delay_ms;
    int64_t last_auto_save_time;
    bool auto_save_pending = false;
    px_timer next_save;
};
