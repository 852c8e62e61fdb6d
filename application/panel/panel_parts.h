// What the bottom panels have in common beyond their base class.
#pragma once

#include "px/event.h"
#include "ui/theme/themed_container_control.h"

// The themed background, as the one child of a panel.
inline SP<control> make_panel_frame(SP<control> content)
{
    return new themed_container_control("panel_control", std::move(content));
}

// A press of Enter, also that of the keypad, without any modifier.
inline bool is_plain_enter(const px_event_t* event)
{
    return event->type == px_event_type::key && event->key.pressed && event->key.modifiers == 0 &&
           (event->key.key == px_key_enter || event->key.key == px_key_keypad_enter);
}
