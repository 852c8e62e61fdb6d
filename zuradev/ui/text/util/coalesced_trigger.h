#pragma once

#include "px/timer.h"

// Runs a function once on the next turn of the main loop, however often it was triggered until then; and not at all
// when the trigger is gone by that time. For the main thread.
class coalesced_trigger
{
public:
    explicit coalesced_trigger(std::function<void()> function) : function(std::move(function)) {}

    void trigger()
    {
        if (!pending.is_running())
            pending.start(function, 0);
    }

private:
    const std::function<void()> function;
    px_timer pending;
};
