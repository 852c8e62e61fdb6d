#include "ui/input/input_automata.h"

#include <utility>

bool input_automata::push(const input_event& event, std::vector<match_result>* results)
{
    // Taken out, since whoever answers a condition may clear the buffer.
    std::vector<input_event> events = std::exchange(buffer, {});
    events.push_back(event);

    bool ended_in_command = false;
    for (std::span<const input_event> rest = events; !rest.empty();)
    {
        const binding_match match = map_ ? map_->match_events(rest, holds) : binding_match();
        if (match.partial)
        {
            buffer.assign(rest.begin(), rest.end());
            return true;
        }
        const size_t used = match.found ? match.found->keys.size() : 1;
        results->push_back({ match.found ? match.found->command : "", rest[used - 1], match.any_character });
        rest = rest.subspan(used);
        ended_in_command = match.found;
    }
    return ended_in_command;
}

bool input_automata::push(const px_key_event_t& key, std::vector<match_result>* results)
{
    return push(input_event{ .type = px_event_type::key, .key = key }, results);
}

bool input_automata::push(const px_character_event_t& character, std::vector<match_result>* results)
{
    return push(input_event{ .type = px_event_type::character, .character = character }, results);
}

void input_automata::extract_buffered_string_prefix(std::vector<px_character_event_t>* out) const
{
    for (auto event = buffer.begin(); event != buffer.end() && event->is_character(); ++event)
        out->push_back(event->character);
}
