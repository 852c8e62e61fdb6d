#pragma once

#include "px/event.h"
#include "px/key_sequence.h"
#include "ui/control/context_match.h"

#include <functional>
#include <span>
#include <unordered_map>

// A sequence of keys that runs a command where all its conditions hold.
struct binding
{
    static constexpr size_t max_keys = 16;

    std::vector<key_match_t> keys;
    std::string command; // a command string
    std::vector<context_match> context;
};

// A key press or a typed character, as it waits for the rest of its sequence.
struct input_event
{
    bool is_character() const { return type == px_event_type::character; }

    px_event_type type = px_event_type::key;
    px_key_event_t key;
    px_character_event_t character;
};

// What the first events of a sequence come to.
struct binding_match
{
    const binding* found = nullptr; // null when no binding fits
    bool partial = false;           // the binding has more keys than there are events
    bool any_character = false;     // one of the keys that fit stands for every character
};

using context_callback = std::function<bool(const context_match&)>;

// The key bindings, of which later ones win. Pointers to them are valid until the map changes.
class binding_map
{
public:
    // Adds the binding last, and removes an earlier one with the same keys and conditions.
    void add_binding(binding added);
    void add_simple_binding(const key_match_t& key, const char* command);
    void add_bindings_from(const binding_map& other);
    void clear();

    const std::vector<binding>& bindings() const { return bindings_; }

    // The binding whose keys a menu shows: the last one without conditions, else the last. Null when there is none.
    const binding* binding_for_command(const_substring command) const;

    // The last binding that the events complete or begin, and whose conditions hold. Without a callback all do. Keys
    // that nothing is bound to count as the sign that they write.
    binding_match match_events(std::span<const input_event> events, const context_callback& holds) const;

private:
    binding_match match_events(std::span<const input_event> events, const context_callback& holds,
                               bool (*fits)(const key_match_t&, const input_event&)) const;

    std::vector<binding> bindings_;
    mutable std::unordered_map<std::string, size_t> by_command; // built when it is first asked
};
