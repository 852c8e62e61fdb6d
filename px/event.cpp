#include "px/event.h"

#include <ostream>
#include <span>

namespace
{
constexpr const char* unknown = "Unknown";

constexpr const char* type_names[] = {
    "Key",
    "Character",
    "Mouse Button",
    "Mouse Motion",
    unknown,
    "Scroll",
    "Drag_cancelled",
    "Resize",
    "Window_close",
    "File_dropped",
    "Command",
    "Focus Gained",
    "Focus Lost",
    "Get Selection",
    "Set Selection",
    "Full Screen Enter",
    "Full Screen Exit",
};

constexpr const char* action_names[] = { "Released", "Single Click", "Double Click", "Triple Click" };

const char* name_at(std::span<const char* const> names, uint32_t index)
{
    return index < names.size() ? names[index] : unknown;
}
} // namespace

std::ostream& operator<<(std::ostream& out, const px_event_t& event)
{
    out << name_at(type_names, uint32_t(event.type));
    if (event.type != px_event_type::mouse_button)
        return out;

    const px_mouse_button_event_t& click = event.mouse_button;
    return out << ", pos: " << click.x << ", " << click.y << " button: " << uint32_t(click.button)
               << " action: " << click.action << " modifiers: " << click.modifiers;
}

std::ostream& operator<<(std::ostream& out, px_button_action_t action)
{
    return out << name_at(action_names, uint32_t(action));
}
