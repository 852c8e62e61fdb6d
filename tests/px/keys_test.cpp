#include "px/event.h"
#include "px/keys.h"

#include <gtest/gtest.h>

TEST(Keys, HaveNames)
{
    const struct
    {
        uint32_t key;
        const char* name;
    } cases[] = {
        { 'a', "a" },
        { ',', "," },
        { 0xE9, "é" },
        { 0x1F600, "😀" },
        { 0x8000001B, "escape" },
        { 0x80000109, "keypad9" },
        { 0x8000010F, "keypad_enter" },
        { 0x80000119, "pagedown" },
        { 0x8000011A, "f1" },
        { 0x8000012D, "f20" },
        { 0x80000140, "context_menu" },
        { 0x8000014B, "browser_home" },
        { 0, "unknown" },
        { 0x80000110, "unknown" },
        { 0xD800, "<invalid char>" },
        { 0x110000, "<invalid char>" },
    };
    for (auto& c : cases)
    {
        char buffer[5];
        EXPECT_STREQ(key_name(c.key, buffer), c.name);
    }
}

TEST(Keys, EverySpecialKeyIsFoundByItsName)
{
    int named = 0;
    for (uint32_t key = px_key_special; key <= px_key_browser_home; ++key)
    {
        char buffer[5];
        if (const uint32_t found = key_from_name(key_name(key, buffer)))
        {
            EXPECT_EQ(found, key);
            ++named;
        }
    }
    EXPECT_EQ(named, 63);
}

TEST(Keys, OtherNames)
{
    const struct
    {
        const char* name;
        uint32_t key;
    } cases[] = { { "a", 'a' }, { "é", 0xE9 }, { "comma", ',' }, { "back_slash", '\\' }, { "", 0 },
                  { "ab", 0 },  { "F1", 0 },   { "\xC3", 0 },    { "a\xFF", 0 },         { "unknown", 0 } };
    for (auto& c : cases)
        EXPECT_EQ(key_from_name(c.name), c.key) << c.name;
}

TEST(Keys, MouseButtonsAreNumbered)
{
    for (uint32_t n = 0; n <= 17; ++n)
    {
        const bool exists = n >= 1 && n <= 16;
        const std::string name = "mouse" + std::to_string(n);
        EXPECT_EQ(button_name(px_button_t(n)), exists ? name : "unknown");
        EXPECT_EQ(button_from_name(name.c_str()), px_button_t(exists ? n : 0));
    }
}

TEST(Events, Print)
{
    const auto click = [](px_button_action_t action) {
        return px_event_t{ .type = px_event_type::mouse_button,
                           .mouse_button = { 1.5, 2, px_button_t::right, action, px_modifier_shift } };
    };
    const struct
    {
        px_event_t event;
        const char* text;
    } cases[] = {
        { { px_event_type::mouse_left }, "Unknown" },
        { { px_event_type::scroll }, "Scroll" },
        { { px_event_type::full_screen_exit }, "Full Screen Exit" },
        { { px_event_type(17) }, "Unknown" },
        { click(px_button_action_t::double_click),
          "Mouse Button, pos: 1.5, 2 button: 2 action: Double Click modifiers: 32" },
        { click(px_button_action_t(-1)), "Mouse Button, pos: 1.5, 2 button: 2 action: Unknown modifiers: 32" },
    };
    for (auto& c : cases)
        EXPECT_EQ(testing::PrintToString(c.event), c.text);
}
