#include "ui/control/drag_handler.h"

drag_result multi_drag_handler::handle_event(const px_event_t* event)
{
    bool handled = false;
    for (const SP<drag_handler>& handler : std::vector(handlers))
    {
        const drag_result result = handler->handle_event(event);
        handled |= result != drag_result::ignored;
        if (ends_drag(result))
            std::erase(handlers, handler);
    }
    if (handlers.empty())
        return drag_result::finished;
    return handled ? drag_result::handled : drag_result::ignored;
}

px_cursor_t multi_drag_handler::calculate_cursor()
{
    px_cursor_t cursor = px_cursor_arrow;
    for (const SP<drag_handler>& handler : handlers)
        cursor = combine_cursor(cursor, handler->calculate_cursor());
    return cursor;
}
