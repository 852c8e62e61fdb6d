#pragma once

#include "px/main_queue.h"

#include <memory>

// Runs a function once on the next turn of the main loop, however often it was triggered until then; and not at all
// when the trigger is gone by that time. For the main thread.
class coalesced_trigger
{
public:
    explicit coalesced_trigger(std::function<void()> function) : function(std::move(function)) {}
    coalesced_trigger(coalesced_trigger&&) = delete;

    void trigger()
    {
        if (pending)
            return;
        pending = std::make_shared<coalesced_trigger*>(this);
        px_set_timeout([ticket = std::weak_ptr(pending)] { run_impl(ticket); }, 0);
    }

private:
    static void run_impl(const std::weak_ptr<coalesced_trigger*>& ticket)
    {
        if (const auto self = ticket.lock())
        {
            (*self)->pending.reset();
            (*self)->function();
        }
    }

    std::function<void()> function;
    std::shared_ptr<coalesced_trigger*> pending;
};
