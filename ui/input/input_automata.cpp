#include "ui/input/input_automata.h"

#include <algorithm>
#include <utility>

bool input_automata::push(const input_event& event, std::vector<match_result>* results)
{
    // Taken out, since whoever answers a condition may clear the buffer.
    std::vector<input_event> events = std::exchange(buffer, {});
    if (events.empty())
        answers.clear();
    events.push_back(event);
    const context_callback asked = holds ? std::bind_front(&input_automata::held_at_start, this) : context_callback();

    bool ended_in_command = false;
    for (std::span<const input_event> rest = events; !rest.empty();)
    {
        const binding_match match = map_ ? map_->match_events(rest, asked) : binding_match();
        if (match.partial)
        {
            buffer.assign(rest.begin(), rest.end());
            return true;
        }
        const size_t used = match.found ? match.found->keys.size() : 1;
        results->push_back({ match.found ? match.found->command : "", rest[used - 1], match.any_character });
        rest = rest.subspan(used);
        answers.clear();
        ended_in_command = match.found;
    }
    return ended_in_command;
}

bool input_automata::held_at_start(const context_match& condition)
{
    const auto known = std::ranges::find(answers, condition, &std::pair<context_match, bool>::first);
    if (known != answers.end())
        return known->second;
    const bool answer = holds(condition);
    answers.emplace_back(condition, answer);
    return answer;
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
