#include "px/gtk/window_signals.h"

#include "px/main_queue.h"

void post_step(px_window_t* window, std::function<void()> step)
{
    px_set_timeout(
        [window = window->weak_from_this(), step = std::move(step)] {
            if (const window_share open = if_open(window))
                step();
        },
        0);
}

void run_unless_held(px_window_t* window, std::function<void()> step)
{
    if (work_hold::active())
        post_step(window, std::move(step));
    else if (const window_share open = if_open(window->weak_from_this()))
        step();
}

bool run_while_open(px_window_t* window, nested_loop& loop)
{
    const auto stop = +[](nested_loop* running) { running->stop(); };
    g_signal_connect_swapped(window->toplevel, "destroy", G_CALLBACK(stop), &loop);
    const bool stopped = !window->closed && loop.run();
    g_signal_handlers_disconnect_by_data(window->toplevel, &loop);
    return stopped && !window->closed;
}
