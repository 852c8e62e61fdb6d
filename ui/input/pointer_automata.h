#pragma once

#include "px/event.h"
#include "ui/input/pointer_binding_map.h"

#include <optional>

struct pointer_command
{
    std::string command; // a command string
    int count = 1;       // how often it is to run
};

// Turns the button and wheel events of one window that no control has taken into commands.
class pointer_automata
{
public:
    // The map is borrowed. Without one there are no commands.
    void set_binding_map(const pointer_binding_map* map) { map_ = map; }
    const pointer_binding_map* get_binding_map() const { return map_; }

    // The command of a button gets the argument "event": {"x", "y", "button"}.
    std::optional<pointer_command> push(const px_event_t* event);
    // Call this when somebody else has taken the press, so that its release runs nothing.
    void reset() { pressed = px_button_t::none; }

private:
    std::optional<pointer_command> push_button(const px_mouse_button_event_t& event);
    std::optional<pointer_command> push_scroll(const px_scroll_event_t& event);

    const pointer_binding_map* map_ = nullptr;
    px_button_t pressed = px_button_t::none;
    int click_count = 0;
    float scroll_x = 0, scroll_y = 0; // what is not yet a whole step
};
