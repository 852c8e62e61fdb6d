#pragma once

#include "base/string_buffer.h"
#include "px/menu.h"

class binding_map;
class command;
class window_list;

// Gives menu items their meaning. It finds their commands as key bindings do: along the input focus of the window,
// which may be null, and at last among those of the application.
class corvane_menu_delegate final : public px_menu_delegate
{
public:
    // Both are borrowed. The key map serves where there is no editor window, and may be null.
    corvane_menu_delegate(window_list* windows, const binding_map* default_key_map)
        : windows(windows), default_key_map(default_key_map)
    {}

    // All commands of that name, the most specific first.
    std::vector<command*> find_commands(const_substring name, px_window_t* native) const;

    // Both use the first of these that is enabled.
    void run(const char* command_string, px_window_t* native) override;
    void update(const char* command_string, px_window_t* native, menu_state_t* state, string_buffer* caption) override;

private:
    const binding_map* key_map_of(px_window_t* native) const;

    window_list* const windows;
    const binding_map* const default_key_map;
};
