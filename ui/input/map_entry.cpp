#include "ui/input/map_entry.h"

#include "base/log.h"
#include "px/keys.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_writer.h"

std::string command_of_entry(const value& entry, const char* name_key, const char* args_key)
{
    const_substring name;
    if (!get_child(entry, name_key, &name) || name.empty())
        return {};
    string_buffer text;
    text.append(name);
    if (const value* args = nullptr; get_child(entry, args_key, &args))
    {
        text.push_back(' ');
        write_value(*args, &text);
    }
    return const_substring(text).str();
}

void log_broken_binding(const value& entry)
{
    string_buffer text;
    write_value(entry, &text);
    log_helper() << "Unable to parse binding " << const_substring(text);
}

std::span<const modifier_word> modifier_words()
{
    static constexpr modifier_word words[] = {
        { "shift", px_modifier_shift },   { "ctrl", px_modifier_control }, { "control", px_modifier_control },
        { "alt", px_modifier_alt },       { "option", px_modifier_alt },   { "super", px_modifier_super },
        { "command", px_modifier_super },
    };
    return words;
}
