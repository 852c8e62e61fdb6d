#include "px/keys.h"

#include "base/hash.h"
#include "base/unicode.h"

#include <unordered_map>

namespace
{
struct named_key
{
    const char* name;
    uint32_t key;
};

// clang-format off
constexpr named_key special_keys[] = {
    { "backspace", px_key_backspace }, { "tab", px_key_tab }, { "clear", px_key_clear }, { "enter", px_key_enter },
    { "pause", px_key_pause }, { "escape", px_key_escape }, { "space", px_key_space }, { "delete", px_key_delete },

    { "keypad0", px_key_keypad0 }, { "keypad1", px_key_keypad0 + 1 }, { "keypad2", px_key_keypad0 + 2 },
    { "keypad3", px_key_keypad0 + 3 }, { "keypad4", px_key_keypad0 + 4 }, { "keypad5", px_key_keypad0 + 5 },
    { "keypad6", px_key_keypad0 + 6 }, { "keypad7", px_key_keypad0 + 7 }, { "keypad8", px_key_keypad0 + 8 },
    { "keypad9", px_key_keypad0 + 9 }, { "keypad_period", px_key_keypad_period },
    { "keypad_divide", px_key_keypad_divide }, { "keypad_multiply", px_key_keypad_multiply },
    { "keypad_minus", px_key_keypad_minus }, { "keypad_plus", px_key_keypad_plus },
    { "keypad_enter", px_key_keypad_enter },

    { "up", px_key_up }, { "down", px_key_down }, { "right", px_key_right }, { "left", px_key_left },
    { "insert", px_key_insert }, { "home", px_key_home }, { "end", px_key_end }, { "pageup", px_key_pageup },
    { "pagedown", px_key_pagedown },

    { "f1", px_key_f1 }, { "f2", px_key_f1 + 1 }, { "f3", px_key_f1 + 2 }, { "f4", px_key_f1 + 3 },
    { "f5", px_key_f1 + 4 }, { "f6", px_key_f1 + 5 }, { "f7", px_key_f1 + 6 }, { "f8", px_key_f1 + 7 },
    { "f9", px_key_f1 + 8 }, { "f10", px_key_f1 + 9 }, { "f11", px_key_f1 + 10 }, { "f12", px_key_f1 + 11 },
    { "f13", px_key_f1 + 12 }, { "f14", px_key_f1 + 13 }, { "f15", px_key_f1 + 14 }, { "f16", px_key_f1 + 15 },
    { "f17", px_key_f1 + 16 }, { "f18", px_key_f1 + 17 }, { "f19", px_key_f1 + 18 }, { "f20", px_key_f20 },

    { "sysreq", px_key_sysreq }, { "break", px_key_break }, { "context_menu", px_key_context_menu },

    { "browser_back", px_key_browser_back }, { "browser_forward", px_key_browser_forward },
    { "browser_refresh", px_key_browser_refresh }, { "browser_stop", px_key_browser_stop },
    { "browser_search", px_key_browser_search }, { "browser_favorites", px_key_browser_favorites },
    { "browser_home", px_key_browser_home },
};

constexpr named_key punctuation_keys[] = {
    { "comma", ',' }, { "period", '.' }, { "back_slash", '\\' }, { "forward_slash", '/' }, { "semicolon", ';' },
    { "quote", '\'' }, { "backquote", '`' }, { "plus", '+' }, { "minus", '-' }, { "equals", '=' },
    { "left_bracket", '[' }, { "right_bracket", ']' },
};
// clang-format on

constexpr const char* button_names[] = { "mouse1",  "mouse2",  "mouse3",  "mouse4",  "mouse5",  "mouse6",
                                         "mouse7",  "mouse8",  "mouse9",  "mouse10", "mouse11", "mouse12",
                                         "mouse13", "mouse14", "mouse15", "mouse16" };

auto index_keys_by_name()
{
    std::unordered_map<const_substring, uint32_t, substring_hash> keys;
    for (const auto& [name, key] : special_keys)
        keys[name] = key;
    for (const auto& [name, key] : punctuation_keys)
        keys[name] = key;
    return keys;
}
} // namespace

const char* key_name(uint32_t key, char* buffer)
{
    if (key != 0 && key < px_key_special)
        return convert_codepoint_to_utf8(int(key), buffer) ? buffer : "<invalid char>";

    const auto found = std::ranges::find(special_keys, key, &named_key::key);
    return found != std::end(special_keys) ? found->name : "unknown";
}

uint32_t key_from_name(const char* name)
{
    static const auto keys = index_keys_by_name();
    if (const auto found = keys.find(name); found != keys.end())
        return found->second;

    const std::wstring characters = convert_utf8_to_wstring(name, std::strlen(name));
    return characters.size() == 1 ? uint32_t(characters[0]) : 0;
}

const char* button_name(px_button_t button)
{
    if (button == px_button_t::none || button > px_button_t::last)
        return "unknown";
    return button_names[uint32_t(button) - 1];
}

px_button_t button_from_name(const char* name)
{
    const auto found = std::ranges::find(button_names, std::string_view(name));
    return found != std::end(button_names) ? px_button_t(found - button_names + 1) : px_button_t::none;
}
