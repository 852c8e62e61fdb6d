// The events that end a drag.
#pragma once

#include "px/event.h"

inline bool is_escape_press(const px_event_t* event)
{
    return event->type == px_event_type::key && event->key.key == px_key_escape && event->key.pressed;
}

// A key that is pressed for more than to change what the mouse does, or what it writes.
inline bool is_typing(const px_event_t* event)
{
    return event->type == px_event_type::character ||
           (event->type == px_event_type::key && event->key.key != 0 && event->key.pressed);
}

inline bool is_release(const px_event_t* event)
{
    return event->type == px_event_type::mouse_button && event->mouse_button.action == px_button_action_t::released;
}

inline bool is_release_of(const px_event_t* event, px_button_t button)
{
    return is_release(event) && event->mouse_button.button == button;
}
