#pragma once

#include "ui/settings/value.h"

// Bindings name the wheel's directions like buttons, which count from 1.
enum scroll_button : int
{
    scroll_up = -1,
    scroll_down = -2,
    scroll_left = -3,
    scroll_right = -4,
};

// Ties a mouse button or a direction of the wheel to command strings, of which either may be empty.
struct button_binding
{
    int button = 0;
    int count = 0;          // of clicks; below 1 for any
    uint32_t modifiers = 0; // keys, and other buttons that are held
    std::string command;    // for the release, or for each step of the wheel
    std::string press_command;
};

// The mouse bindings, of which later ones win.
class pointer_binding_map
{
public:
    // Replaces the bindings by those of a mouse map, unless that is no array. A broken entry is logged and left out.
    void load_from_value(const value& entries);
    void add_binding(button_binding added) { bindings.push_back(std::move(added)); }

    // Null when none fits; otherwise valid until the map changes.
    const button_binding* match_binding(int button, int count, uint32_t modifiers) const;

private:
    std::vector<button_binding> bindings;
};
