#include "px/gtk/run_loop.h"

#include "px/application.h"

#include <glib.h>

namespace
{
int g_running_loops = 0;
bool g_abandoned = false;
} // namespace

bool nested_loop::run()
{
    ++g_running_loops;
    while (!stopped && !g_abandoned)
        g_main_context_iteration(nullptr, true);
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
