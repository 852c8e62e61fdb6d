#include "ui/window/hover_tracker.h"

#include "px/event.h"
#include "ui/control/routing.h"

void hover_tracker::mouse_moved(control* root, const px_event_t& motion)
{
    std::vector<SP<control>> now;
    find_controls_at_position(root, { motion.mouse_motion.x, motion.mouse_motion.y }, &now);
    const std::vector<SP<control>> before = std::exchange(hover_controls, now);
    // Any of these calls may take controls out of the window. They still hear that the pointer has left them.
    const auto send_if_present = [root](const SP<control>& c, ui_message message) {
        if (c->get_window() == root->get_window())
            c->handle_message(message);
    };

    for (const SP<control>& c : before)
        if (!std::ranges::count(now, c))
        {
            send_if_present(c, event_message{ &motion });
            c->handle_message(mouse_exit_message{});
        }
    for (const SP<control>& c : now)
    {
        if (!std::ranges::count(before, c))
            send_if_present(c, mouse_enter_message{});
        send_if_present(c, event_message{ &motion });
    }
}

void hover_tracker::mouse_left()
{
    for (const SP<control>& c : std::exchange(hover_controls, {}))
        c->handle_message(mouse_exit_message{});
}
