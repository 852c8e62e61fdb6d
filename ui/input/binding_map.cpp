#include "ui/input/binding_map.h"

#include <ranges>

namespace
{

bool fits(const key_match_t& key, const input_event& event)
{
    if (event.is_character())
        return key.character != 0 &&
               (key.character == key_match_t::any_character || key.character == event.character.code_point);
    return key.character == 0 && key.key == event.key.key && key.modifiers == event.key.modifiers;
}

// Ctrl+Shift+7 is Ctrl+/ where that is how a slash is typed.
bool fits_or_writes(const key_match_t& key, const input_event& event)
{
    return fits(key, event) || (event.key.sign != 0 && key.key == event.key.sign &&
                                key.modifiers == (event.key.modifiers & ~px_modifier_shift));
}

} // namespace

void binding_map::add_binding(binding added)
{
    std::erase_if(bindings_,
                  [&](const binding& old) { return old.keys == added.keys && old.context == added.context; });
    bindings_.push_back(std::move(added));
    by_command.clear();
}

void binding_map::add_simple_binding(const key_match_t& key, const char* command)
{
    add_binding({ .keys = { key }, .command = command });
}

void binding_map::add_bindings_from(const binding_map& other)
{
    if (bindings_.empty())
        bindings_ = other.bindings_;
    else
        for (binding& b : std::vector(other.bindings_))
            add_binding(std::move(b));
}

void binding_map::clear()
{
    bindings_.clear();
    by_command.clear();
}

const binding* binding_map::binding_for_command(const_substring command) const
{
    if (by_command.empty())
        for (size_t i = 0; i < bindings_.size(); i++)
        {
            size_t& best = by_command.try_emplace(bindings_[i].command, i).first->second;
            if (bindings_[i].context.empty() || !bindings_[best].context.empty())
                best = i;
        }
    const auto found = by_command.find(command.str());
    return found == by_command.end() ? nullptr : &bindings_[found->second];
}

binding_match binding_map::match_events(std::span<const input_event> events, const context_callback& holds) const
{
    const binding_match match = match_events(events, holds, fits);
    if (match.found || std::ranges::none_of(events, [](const input_event& event) { return event.key.sign != 0; }))
        return match;
    return match_events(events, holds, fits_or_writes);
}

binding_match binding_map::match_events(std::span<const input_event> events, const context_callback& holds,
                                        bool (*fits)(const key_match_t&, const input_event&)) const
{
    binding_match match;
    for (const binding& b : bindings_ | std::views::reverse)
    {
        const auto keys = std::span(b.keys).first(std::min(b.keys.size(), events.size()));
        if (keys.empty() || !std::equal(keys.begin(), keys.end(), events.begin(), fits))
            continue;
        if (holds && !std::ranges::all_of(b.context, std::cref(holds)))
            continue;
        if (!match.found)
            match = { .found = &b,
                      .partial = keys.size() < b.keys.size(),
                      .any_character =
                          std::ranges::count(keys, key_match_t::any_character, &key_match_t::character) > 0 };
        // The next key may turn to another binding, whose conditions count as of now.
        if (!match.partial)
            break;
    }
    return match;
}
