#include "ui/input/pointer_binding_map.h"

#include "px/keys.h"
#include "ui/input/map_entry.h"
#include "ui/settings/value_conversion.h"

#include <ranges>

namespace
{

// Both answer 0 for a word that is not known.
int button_from_word(const std::string& word)
{
    constexpr std::pair<const char*, int> directions[] = {
        { "scroll_up", scroll_up },
        { "scroll_down", scroll_down },
        { "scroll_left", scroll_left },
        { "scroll_right", scroll_right },
    };
    for (const auto& [name, direction] : directions)
        if (word == name)
            return direction;
    for (int button = 1; button <= int(px_button_t::last); button++)
        if (word == "button" + std::to_string(button))
            return button;
    return 0;
}

uint32_t modifier_from_word(const std::string& word)
{
    for (const auto& [name, bit] : modifier_words())
        if (word == name)
            return bit;
    return px_modifier_of(px_button_t(button_from_word(word)));
}

bool read_modifiers(const value_array& words, uint32_t* out)
{
    for (const value& word : words)
    {
        const uint32_t bit = word.is_string() ? modifier_from_word(word.as_string()) : 0;
        if (!bit)
            return false;
        *out |= bit;
    }
    return true;
}

bool read_binding(const value& entry, button_binding* out)
{
    std::string button;
    get_child(entry, "button", &button);
    out->button = button_from_word(button);
    get_child(entry, "count", &out->count);
    out->command = command_of_entry(entry);
    out->press_command = command_of_entry(entry, "press_command", "press_args");

    const value_array* words = nullptr;
    return out->button != 0 && (!get_child(entry, "modifiers", &words) || read_modifiers(*words, &out->modifiers));
}

} // namespace

void pointer_binding_map::load_from_value(const value& entries)
{
    if (!entries.is_array())
        return;
    bindings.clear();
    for (const value& entry : entries.as_vector())
        if (button_binding read; read_binding(entry, &read))
            add_binding(std::move(read));
        else
            log_broken_binding(entry);
}

const button_binding* pointer_binding_map::match_binding(int button, int count, uint32_t modifiers) const
{
    for (const button_binding& b : bindings | std::views::reverse)
        if (b.button == button && (b.count == count || b.count < 1) &&
            !((b.modifiers ^ modifiers) & ~px_modifier_of(px_button_t(button))))
            return &b;
    return nullptr;
}
