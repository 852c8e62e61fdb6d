#include "px/gtk/run_loop.h"

#include "px/application.h"

#include <glib.h>

namespace
{
int g_running_loops = 0;
bool g_abandoned = false;
} // namespace

void (*g_run_nested_wait)(const std::function<void()>& wait) = [](const auto& wait) { wait(); };

void run_loop_until(const std::function<bool()>& condition)
{
    g_run_nested_wait([&] {
        while (!condition())
            g_main_context_iteration(nullptr, true);
    });
}

bool nested_loop::run()
{
    ++g_running_loops;
    run_loop_until([this] { return stopped || g_abandoned; });
    if (--g_running_loops == 0)
        g_abandoned = false;
    return stopped;
}

void abandon_nested_loops()
{
    g_abandoned = g_running_loops != 0;
}

bool px_is_loop_nested()
{
    return g_main_depth() > 1;
}
