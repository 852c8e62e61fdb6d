// The keys of a binding, and how they are shown to the user.
#pragma once

#include <cstdint>

class string_buffer;

// One key of a sequence: either a key with its modifiers (px/keys.h), or a typed character.
struct key_match_t
{
    static constexpr uint32_t any_character = 0xFFFFFFFF;

    uint32_t key = 0;
    uint32_t modifiers = 0;
    uint32_t character = 0;

    bool operator==(const key_match_t&) const = default;
};

// Replaces what the buffer held with a text such as "Ctrl+K, Ctrl+Shift+Up", and answers it. The text is empty when one
// of the keys has no name.
const char* key_sequence_description(const key_match_t* begin, const key_match_t* end, string_buffer* out);
