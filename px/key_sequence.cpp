#include "px/key_sequence.h"

#include "base/ascii.h"
#include "base/unicode.h"
#include "px/keys.h"

#include <span>

namespace
{

constexpr std::pair<uint32_t, const char*> modifier_words[] = {
    { px_modifier_control, "Ctrl+" },
    { px_modifier_alt, "Alt+" },
    { px_modifier_shift, "Shift+" },
    { px_modifier_super, "Super+" },
};

// "keypad_enter" becomes "Keypad Enter". An underscore by itself is the name of a key.
std::string as_words(std::string name)
{
    for (size_t i = 0; i < name.size(); i++)
    {
        if (i > 0 && name[i] == '_')
            name[i] = ' ';
        else if (i == 0 || name[i - 1] == ' ')
            name[i] = ascii_upper(name[i]);
    }
    return name;
}

// Empty when there is none.
std::string display_name(const key_match_t& match)
{
    char buffer[5];
    if (match.key == 0)
        return convert_codepoint_to_utf8(int(match.character), buffer) ? buffer : "";
    if (match.key == px_key_pageup || match.key == px_key_pagedown)
        return match.key == px_key_pageup ? "Page Up" : "Page Down";
    const std::string name = key_name(match.key, buffer);
    return name == "unknown" ? "" : as_words(name);
}

} // namespace

const char* key_sequence_description(const key_match_t* begin, const key_match_t* end, string_buffer* out)
{
    out->clear();
    for (const key_match_t& match : std::span(begin, end))
    {
        const std::string name = display_name(match);
        if (name.empty())
        {
            out->clear();
            break;
        }
        if (!out->empty())
            out->append(", ");
        for (const auto& [modifier, word] : modifier_words)
            if (match.modifiers & modifier)
                out->append(word);
        out->append(name);
    }
    return out->c_str();
}
