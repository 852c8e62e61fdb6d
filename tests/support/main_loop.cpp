#include "tests/support/main_loop.h"

#include "px/application.h"
#include "px/detail/io_scheduler.h"
#include "px/shared_file_system.h"

#include <glib.h>

#include <memory>
#include <stdexcept>

namespace
{
// Wakes the loop now and then, for conditions that come about without an event.
auto start_ticker()
{
    constexpr int interval_ms = 2;
    GSource* source = g_timeout_source_new(interval_ms);
    g_source_set_callback(
        source, [](void*) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr, nullptr);
    g_source_set_priority(source, G_PRIORITY_LOW);
    g_source_attach(source, nullptr);
    g_source_unref(source);
    return std::unique_ptr<GSource, void (*)(GSource*)>(source, g_source_destroy);
}
} // namespace

px_file_system* start_main_loop()
{
    return g_fs = px_init_services();
}

bool run_until(const std::function<bool()>& condition, std::chrono::milliseconds timeout)
{
    start_main_loop();
    const auto ticker = start_ticker();
    const auto deadline = std::chrono::steady_clock::now() + timeout;
    while (!condition())
    {
        if (std::chrono::steady_clock::now() >= deadline)
            return false;
        g_main_context_iteration(nullptr, true);
    }
    return true;
}

void drain_main_queue()
{
    io_scheduler* scheduler = start_main_loop()->get_io_scheduler();
    const auto settled = [&] { return scheduler->is_idle() && !g_main_context_pending(nullptr); };
    if (!run_until(settled, std::chrono::minutes(2)))
        throw std::runtime_error("the main queue does not come to rest");
}

void run_for(std::chrono::milliseconds time)
{
    (void)run_until([] { return false; }, time);
}
