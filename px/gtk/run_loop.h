// The main loop, as the rest of the backend meets it. Every callback from GTK runs guarded (base/guarded.h).
#pragma once

#include "base/guarded.h"

#include <functional>

// What the windows do for the loop, each function for all of them. They fill it in before the first one is made.
struct window_hooks
{
    void (*pre_paint)() = nullptr;   // after every work item
    void (*pre_sleep)() = nullptr;   // before the next frame, when there has been work or an event
    void (*show_typing)() = nullptr; // after a key press
};

extern window_hooks g_window_hooks;

// Has the pre_sleep hook run before the loop next paints or sleeps. Work items ask for it themselves, events must.
void request_pre_sleep();
// If that was asked for more than a frame ago, runs the hook now and answers true.
bool run_overdue_pre_sleep();

// Runs the loop from within a callback until the condition holds.
void run_loop_until(const std::function<bool()>& condition);

// Runs the loop until somebody calls stop, as when the user has answered a dialog.
class nested_loop
{
public:
    // True after stop, also one that came earlier. False when the program is quitting: the caller then gives up.
    bool run();
    void stop() { stopped = true; }

private:
    bool stopped = false;
};

// Makes every nested_loop::run that is under way answer false, and each that begins before the outermost has returned.
void abandon_nested_loops();

// While one lives, a nested loop runs no work item and no hook, and so delivers no file, watch, command line or request
// to quit. The windows look at active() to hold back their events.
class work_hold
{
public:
    work_hold();
    work_hold(const work_hold&) = delete;
    work_hold& operator=(const work_hold&) = delete;
    ~work_hold();

    static bool active();
};

// Lets the loop run the items of px_get_work_queue.
void start_main_queue();
