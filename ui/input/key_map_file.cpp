#include "ui/input/key_map_file.h"

#include "base/convert_utf.h"
#include "base/log.h"
#include "base/unicode.h"
#include "ui/input/map_entry.h"
#include "ui/settings/value_conversion.h"

namespace
{

// In the order of context_operator.
constexpr const char* operator_words[] = {
    "equal", "not_equal", "regex_match", "not_regex_match", "regex_contains", "not_regex_contains",
};

// 0 unless the text is exactly one character.
char32_t only_character(const_substring text)
{
    if (text.empty())
        return 0;
    const char* cursor = text.begin();
    const char32_t first = next_code_point(&cursor, text.end());
    return cursor == text.end() && !is_surrogate(first) ? first : 0;
}

uint32_t modifiers_in(const_substring text)
{
    uint32_t bits = 0;
    for (const auto& [word, bit] : modifier_words())
        if (text.find_ignore_case(std::string(word) + '+'))
            bits |= bit;
    return bits;
}

bool read_operator(const value& word, context_operator* out)
{
    for (size_t i = 0; i < std::size(operator_words); i++)
        if (word.is_string() && word.as_string() == operator_words[i])
        {
            *out = context_operator(i);
            return true;
        }
    return false;
}

bool read_condition(const value& entry, context_match* out)
{
    get_child(entry, "operand", &out->operand);
    get_child(entry, "match_all", &out->match_all);
    const value* word = nullptr;
    return get_child(entry, "key", &out->key) &&
           (!get_child(entry, "operator", &word) || read_operator(*word, &out->op));
}

bool read_keys(const value& entry, std::vector<key_match_t>* out)
{
    const value_array* keys = nullptr;
    if (!get_child(entry, "keys", &keys) || keys->empty() || keys->size() > binding::max_keys)
        return false;
    return std::ranges::all_of(*keys, [&](const value& key) {
        return key.is_string() && key_match_from_string(key.as_string(), &out->emplace_back());
    });
}

bool read_context(const value& entry, std::vector<context_match>* out)
{
    const value* conditions = nullptr;
    if (!get_child(entry, "context", &conditions))
        return true;
    if (conditions->is_array())
        return load_context_from_value(conditions->as_vector(), out);
    log_helper() << "context must be an array";
    return true;
}

} // namespace

void load_binding_map_from_value(const value& entries, binding_map* map)
{
    if (!entries.is_array())
        return;
    for (const value& entry : entries.as_vector())
    {
        binding read{ .command = command_of_entry(entry) };
        if (read_keys(entry, &read.keys) && read_context(entry, &read.context) && !read.command.empty())
            map->add_binding(std::move(read));
        else
            log_broken_binding(entry);
    }
}

bool key_match_from_string(const std::string& text, key_match_t* out)
{
    if (const uint32_t character = text == "<character>" ? key_match_t::any_character : only_character(text))
    {
        *out = { .character = character };
        return true;
    }
    // Without a "+" the search answers -1, and the name is the whole text.
    const std::string name = text.ends_with('+') ? "+" : text.substr(text.rfind('+') + 1);
    *out = { .key = key_from_name(name.c_str()), .modifiers = modifiers_in(text) };
    if (!out->key)
        log_helper() << "Unknown key " << name;
    return out->key != 0;
}

bool load_context_from_value(const value_array& conditions, std::vector<context_match>* out)
{
    return std::ranges::all_of(conditions,
                               [&](const value& entry) { return read_condition(entry, &out->emplace_back()); });
}
