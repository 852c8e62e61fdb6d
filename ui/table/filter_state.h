#pragma once

#include "base/substring.h"

#include <deque>
#include <string>

class value;

// Remembers for each filter text which item the user chose, so that a list can offer it first the next time.
class filter_state
{
public:
    // The filter text, preprocessed, and the text of the item.
    using choice = std::pair<std::string, std::string>;

    static constexpr size_t capacity = 128;

    // Replaces an earlier choice for the same text. The oldest choice makes room.
    void record(const_substring filter_text, const_substring selected);

    // The newest first.
    const std::deque<choice>& choices() const { return choices_; }

    // {"selected_items": [[filter text, item], ...]}. What could be read stays, even when the answer is false.
    friend value to_value(const filter_state& state);
    friend bool from_value(const value& v, filter_state* state);

private:
    std::deque<choice> choices_;
};
