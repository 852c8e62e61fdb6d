// What key bindings can ask of a text control: "selection_empty", "preceding_text", "setting.NAME" and the like.
#pragma once

#include <optional>

class zuradev_text_control;
struct context_match;

// Nothing for a key that is not the control's own. An operator that does not fit the key gives false.
std::optional<bool> query_text_context(const zuradev_text_control& text, const context_match& condition);
