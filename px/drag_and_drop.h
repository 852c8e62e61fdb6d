// Text that is dragged within the program and between programs. A window hears of drags over it through its handler
// (px/window.h), and of dropped files by events. Main thread only.
#pragma once

#include "base/string_buffer.h"

#include <memory>

struct px_window_t;

// What becomes of dragged text. The actions on offer are a combination of these.
enum px_drag_action_t : unsigned
{
    px_drag_none = 0,
    px_drag_copy = 1,
    px_drag_move = 2,
};

// What a drag carries, as UTF-8.
class px_shared_data
{
public:
    virtual ~px_shared_data() = default;

    virtual void set_string(const_substring text) = 0;
    virtual bool can_extract_string() = 0;
    // Replaces what the buffer held. The text of a drag over a window is there only once it has been dropped.
    virtual bool extract_string(string_buffer* out) = 0;
};

std::unique_ptr<px_shared_data> px_create_shared_data();

class px_drag_source
{
public:
    virtual ~px_drag_source() = default;

    // Anything but px_drag_none means that the target has the text.
    virtual void drag_finished(px_drag_action_t action) = 0;
};

// Starts a drag from the press, or the motion with a button held, that is being delivered, and returns after
// drag_finished. Without such an event or without a window it answers false at once.
// Meanwhile the main queue runs: the caller keeps its items from changing the dragged text. Closing the window cancels
// the drag. The last argument has no meaning on this desktop, where no picture follows the pointer.
bool px_begin_drag(px_window_t* window, px_shared_data* data, px_drag_source* source, unsigned allowed_actions, bool);
