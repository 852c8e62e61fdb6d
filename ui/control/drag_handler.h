#pragma once

#include "base/ref_counted.h"
#include "px/cursor.h"

#include <vector>

struct px_event_t;

enum class drag_result
{
    ignored,      // the drag goes on, and the event goes no further
    handled,      // likewise
    finished,     // the drag is over, and the event is used up
    pass_through, // the drag is over, and the window treats the event as if there had been none
};

constexpr bool ends_drag(drag_result result)
{
    return result == drag_result::finished || result == drag_result::pass_through;
}

// From window::begin_drag on, gets the window's key, character, button, motion and mouse-left events before anybody
// else. A drag may also be cancelled or replaced, which its handler learns only by being released.
class drag_handler : public ref_counted
{
public:
    virtual drag_result handle_event(const px_event_t* event) = 0;
    virtual px_cursor_t calculate_cursor() { return px_cursor_arrow; }
    // Called at least every 16 ms while the drag lasts. The time is that of time_now_seconds.
    virtual void tick(double /*now*/) {}
};

// Several drags from one press, as where two splitters cross. It is over when all of them are.
class multi_drag_handler final : public drag_handler
{
public:
    explicit multi_drag_handler(std::vector<SP<drag_handler>> handlers) : handlers(std::move(handlers)) {}

    drag_result handle_event(const px_event_t* event) override;
    px_cursor_t calculate_cursor() override;

private:
    std::vector<SP<drag_handler>> handlers;
};
