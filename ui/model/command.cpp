#include "ui/model/command.h"

#include "base/ascii.h"
#include "base/build_info.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

const char* command::description(const value&, string_buffer* buffer)
{
    return format_command_name(name(), buffer);
}

bool command::is_visible(const value& args)
{
    const_substring platform;
    return !get_child(args, "platform", &platform) || platform == platform_name;
}

const_substring make_command_string(const_substring name, const value& args, string_buffer* out)
{
    out->clear();
    out->append(name);
    if (!args.is_null())
    {
        out->push_back(' ');
        write_value(args, out);
    }
    return *out;
}

std::string make_command_string(const_substring name, const value& args)
{
    string_buffer text;
    return make_command_string(name, args, &text).str();
}

bool parse_command(const_substring text, const_substring* name, value* args)
{
    const char* blank = text.find(' ');
    *name = { text.begin(), blank ? blank : text.end() };
    return blank ? parse_value({ blank + 1, text.end() }, args) : !text.empty();
}

const char* format_command_name(const_substring name, string_buffer* out)
{
    bool starts_word = true;
    for (char c : name)
    {
        out->push_back(c == '_' ? ' ' : starts_word ? ascii_upper(c) : c);
        starts_word = c == '_';
    }
    return out->c_str();
}
