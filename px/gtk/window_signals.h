// Calls that reach a window from GTK or from a later turn of the loop. They are made only while the window is open, it
// lasts until they have returned, and an exception that leaves one is logged.
#pragma once

#include "base/guarded.h"
#include "px/gtk/native_window.h"
#include "px/gtk/run_loop.h"

#include <functional>

template <class Result, class... Arguments>
void connect_function(px_window_t* window, gpointer instance, const char* signal,
                      std::function<Result(Arguments...)> function, GConnectFlags flags)
{
    using c_result = std::conditional_t<std::is_same_v<Result, bool>, gboolean, Result>;
    struct connection
    {
        std::weak_ptr<px_window_t> window;
        std::function<Result(Arguments...)> function;
    };

    const auto call = +[](gpointer, Arguments... arguments, connection* self) -> c_result {
        if (const window_share open = if_open(self->window))
            return guarded([&] { return self->function(arguments...); });
        return c_result();
    };
    g_signal_connect_data(
        instance, signal, G_CALLBACK(call), new connection{ window->weak_from_this(), std::move(function) },
        [](gpointer self, GClosure*) { delete static_cast<connection*>(self); }, flags);
}

// The callback takes all the signal's arguments between the instance and the user data, and answers bool for gboolean.
template <class Callback>
void connect_signal(px_window_t* window, gpointer instance, const char* signal, Callback callback,
                    GConnectFlags flags = {})
{
    connect_function(window, instance, signal, std::function(std::move(callback)), flags);
}

// Runs the step on the next turn of the loop.
void post_step(px_window_t* window, std::function<void()> step);
// Runs the step at once, unless there is a work_hold: then as soon as that has ended.
void run_unless_held(px_window_t* window, std::function<void()> step);

// Runs the loop until it is stopped. False when the window closes or the program quits first; the caller holds a share.
bool run_while_open(px_window_t* window, nested_loop& loop);
