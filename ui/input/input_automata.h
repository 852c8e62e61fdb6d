#pragma once

#include "ui/input/binding_map.h"

// A command with the last key of its sequence, or an event that no binding took.
struct match_result
{
    std::string command; // empty for a plain event
    input_event event;
    bool any_character = false;
};

// Turns the keys of one window into commands, and holds back those that may begin a longer sequence.
class input_automata
{
public:
    // The map is borrowed. Without one every event passes through.
    void set_binding_map(const binding_map* map) { map_ = map; }
    const binding_map* get_binding_map() const { return map_; }
    void set_context_callback(context_callback callback) { holds = std::move(callback); }

    // Appends, in order, what this event has decided. True when it was held back, or completed a binding.
    bool push(const input_event& event, std::vector<match_result>* results);
    bool push(const px_key_event_t& key, std::vector<match_result>* results);
    bool push(const px_character_event_t& character, std::vector<match_result>* results);

    bool has_buffered_events() const { return !buffer.empty(); }
    // Appends the characters that are held back, up to the first key among them.
    void extract_buffered_string_prefix(std::vector<px_character_event_t>* out) const;
    void clear_buffered_events() { buffer.clear(); }

private:
    bool held_at_start(const context_match& condition);

    const binding_map* map_ = nullptr;
    context_callback holds;
    std::vector<input_event> buffer;
    // The answers when the buffered sequence began, since its own characters may show already and must not count.
    std::vector<std::pair<context_match, bool>> answers;
};
