#include "px/key_sequence.h"

#include "base/string_buffer.h"
#include "px/keys.h"

#include <gtest/gtest.h>

TEST(KeySequence, IsDescribed)
{
    constexpr uint32_t control = px_modifier_control;
    const struct
    {
        std::vector<key_match_t> keys;
        const char* expected;
    } cases[] = {
        { { { 'k', control }, { px_key_pageup, control | px_modifier_shift } }, "Ctrl+K, Ctrl+Shift+Page Up" },
        { { { px_key_f1 + 4, px_modifier_super | px_modifier_shift | px_modifier_alt | control } },
          "Ctrl+Alt+Shift+Super+F5" },
        { { { px_key_keypad_enter }, { px_key_enter } }, "Keypad Enter, Enter" },
        { { { '_', control } }, "Ctrl+_" },
        { { { .character = 'g' }, { .character = U'é' } }, "g, é" }, // typed characters keep their case
        { { { 'k', control }, { px_key_special | 0x999 } }, "" },
        { { { 'k', control }, {} }, "" },
        { { { 'k', control }, { .character = key_match_t::any_character } }, "" },
        { {}, "" },
    };
    for (const auto& [keys, expected] : cases)
    {
        string_buffer buffer("old");
        EXPECT_STREQ(key_sequence_description(keys.data(), keys.data() + keys.size(), &buffer), expected);
    }
}
