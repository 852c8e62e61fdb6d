// Reads key maps:  [{"keys": ["ctrl+k", "x"], "command": "name", "args": {}, "context": [{"key": "k"}]}]
#pragma once

#include "ui/input/binding_map.h"

// Adds the bindings to the map. An entry that is broken is logged and left out.
void load_binding_map_from_value(const value& entries, binding_map* map);

// Reads "a", "<character>", "enter" or "ctrl+shift+k". False, after a line in the log, for a key that is not known.
[[nodiscard]] bool key_match_from_string(const std::string& text, key_match_t* out);

// Appends the conditions of an array. False when one of them is broken.
[[nodiscard]] bool load_context_from_value(const value_array& conditions, std::vector<context_match>* out);
