// Key codes, modifier bits and mouse buttons, and their names in bindings.
#pragma once

#include <cstdint>

// A key code is the code point of the key's unshifted character, or one of these.
enum px_special_key : uint32_t
{
    px_key_special = 0x80000000, // the bit that they all have

    px_key_backspace = px_key_special | 0x08,
    px_key_tab = px_key_special | 0x09,
    px_key_clear = px_key_special | 0x0C,
    px_key_enter = px_key_special | 0x0D,
    px_key_pause = px_key_special | 0x13,
    px_key_escape = px_key_special | 0x1B,
    px_key_space = px_key_special | 0x20,
    px_key_delete = px_key_special | 0x7F,

    px_key_keypad0 = px_key_special | 0x100, // the other digits follow
    px_key_keypad_period = px_key_special | 0x10A,
    px_key_keypad_divide,
    px_key_keypad_multiply,
    px_key_keypad_minus,
    px_key_keypad_plus,
    px_key_keypad_enter,

    px_key_up = px_key_special | 0x111,
    px_key_down,
    px_key_right,
    px_key_left,
    px_key_insert,
    px_key_home,
    px_key_end,
    px_key_pageup,
    px_key_pagedown,

    px_key_f1 = px_key_special | 0x11A,
    px_key_f20 = px_key_f1 + 19,

    px_key_sysreq = px_key_special | 0x13E,
    px_key_break,
    px_key_context_menu,

    px_key_browser_back = px_key_special | 0x145,
    px_key_browser_forward,
    px_key_browser_refresh,
    px_key_browser_stop,
    px_key_browser_search,
    px_key_browser_favorites,
    px_key_browser_home,
};

constexpr uint32_t px_modifier_shift = 0x20;
constexpr uint32_t px_modifier_control = 0x40;
constexpr uint32_t px_modifier_alt = 0x80;
constexpr uint32_t px_modifier_super = 0x400;

enum class px_button_t : uint32_t
{
    none,
    left,
    right,
    middle,
    last = 16, // those in between have only their numbers
};

// The modifier bit of a mouse button that is being held. Only the first five have one, since the next would be that of
// the shift key; 0 for any other.
constexpr uint32_t px_modifier_of(px_button_t button)
{
    const auto number = uint32_t(button);
    return number >= 1 && number <= 5 ? 1u << (number - 1) : 0;
}

// The name of a special key, or the key's character, written into a buffer of at least five bytes.
const char* key_name(uint32_t key, char* buffer);
// Also knows names of punctuation, such as "comma". 0 for what is neither a name nor one character.
uint32_t key_from_name(const char* name);

// "mouse1" to "mouse16"
const char* button_name(px_button_t button);
px_button_t button_from_name(const char* name);
