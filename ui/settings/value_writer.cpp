#include "ui/settings/value_writer.h"

#include "base/byte_block.h"
#include "ui/settings/value_parser.h"

#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <ostream>
#include <utility>

namespace
{

constexpr int significant_digits = 12;

void append_formatted(string_buffer* out, const char* format, va_list arguments)
{
    char text[512] = "";
    std::vsnprintf(text, sizeof(text), format, arguments);
    out->append(text);
}

// Keeps the number that begins at start from being read back as an integer.
void mark_as_double(string_buffer* out, size_t start)
{
    if (!out->view().substr(start).find_first_of(".eE"))
        out->append(".0");
}

// The same text as printf gives, several times as fast.
template <class... Arguments>
void append_number(string_buffer* out, Arguments... arguments)
{
    constexpr size_t room = 32;
    out->reserve(out->size() + room);
    char* const end = out->data() + out->size();
    out->resize(size_t(std::to_chars(end, end + room, arguments...).ptr - out->data()));
}

void write_double(double number, string_buffer* out)
{
    if (!std::isfinite(number))
        return out->append("null");
    size_t start = out->size();
    append_number(out, number, std::chars_format::general, significant_digits);
    mark_as_double(out, start);
}

void write_scalar(const value& v, string_buffer* out)
{
    switch (v.kind())
    {
    case value::kind_integer: return append_number(out, v.as_integer());
    case value::kind_bool: return out->append(v.as_bool() ? "true" : "false");
    case value::kind_double: return write_double(v.as_double(), out);
    case value::kind_string: return write_string(v.as_string(), out);
    default: return out->append("null");
    }
}

// The three forms differ in what stands between the items of an array or a map, and in how the rest is spelled.
struct compact_form
{
    void text(const_substring plain) { out->append(plain); }
    void key(const std::string& name) { write_string(name, out); }
    void scalar(const value& v) { write_scalar(v, out); }
    void between_items() { text(", "); }
    void before_member_value(const value&, int) { text(": "); }
    void break_line(int) {}

    string_buffer* out;
};

struct pretty_form : compact_form
{
    void between_items() { text(","); }
    void before_member_value(const value& v, int depth)
    {
        if (!v.is_array() && !v.is_map())
            return text(": ");
        text(":");
        break_line(depth);
    }
    void break_line(int depth)
    {
        out->push_back('\n');
        for (int i = 0; i < depth; ++i)
            out->push_back('\t');
    }
};

struct log_form
{
    void text(const_substring plain) { out << plain; }
    void key(const std::string& name) { out << name; }
    void scalar(const value& v)
    {
        switch (v.kind())
        {
        case value::kind_integer: out << v.as_integer(); break;
        case value::kind_bool: out << (v.as_bool() ? "true" : "false"); break;
        case value::kind_double: out << v.as_double(); break;
        case value::kind_string: out << v.as_string(); break;
        default: out << "null";
        }
    }
    void between_items() { text(", "); }
    void before_member_value(const value&, int) { text(": "); }
    void break_line(int) {}

    std::ostream& out;
};

template <class Form>
void write(const value& v, Form form, int depth)
{
    auto begin_item = [&, first = true]() mutable {
        if (!std::exchange(first, false))
            form.between_items();
        form.break_line(depth + 1);
    };
    // Nobody could read what is in it.
    if ((v.is_array() || v.is_map()) && depth + 1 >= max_value_depth)
        return form.scalar({});
    if (v.is_array())
    {
        form.text("[");
        for (const value& element : v.as_vector())
        {
            begin_item();
            write(element, form, depth + 1);
        }
        form.break_line(depth);
        form.text("]");
    }
    else if (v.is_map())
    {
        form.text("{");
        for (const auto& [key, member] : v.as_map())
        {
            begin_item();
            form.key(key);
            form.before_member_value(member, depth + 1);
            write(member, form, depth + 1);
        }
        form.break_line(depth);
        form.text("}");
    }
    else
        form.scalar(v);
}

} // namespace

void write_value(const value& v, string_buffer* out)
{
    write(v, compact_form{ out }, 0);
}

void write_pretty_value(const value& v, string_buffer* out)
{
    write_pretty_value_indented(v, out, 0);
    out->push_back('\n');
}

void write_pretty_value_indented(const value& v, string_buffer* out, int depth)
{
    write(v, pretty_form{ { out } }, depth);
}

void write_pretty_member(const std::string& key, const value& v, string_buffer* out)
{
    pretty_form form{ { out } };
    form.key(key);
    form.before_member_value(v, 1);
    write(v, form, 1);
}

std::ostream& operator<<(std::ostream& out, const value& v)
{
    write(v, log_form{ out }, 0);
    return out;
}

void write_string(const_substring text, string_buffer* out)
{
    out->push_back('"');
    write_escaped(text, out);
    out->push_back('"');
}

void write_escaped(const_substring text, string_buffer* out)
{
    for (const char* p = text.begin();;)
    {
        const char* stop = find_any_of(p, text.end(), '\n', '"', '\\');
        out->append({ p, stop });
        if (stop == text.end())
            break;
        out->push_back('\\');
        out->push_back(*stop == '\n' ? 'n' : *stop);
        p = stop + 1;
    }
}

void formatted_append(string_buffer* out, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    append_formatted(out, format, arguments);
    va_end(arguments);
}

void formatted_decimal_append(string_buffer* out, const char* format, ...)
{
    size_t start = out->size();
    va_list arguments;
    va_start(arguments, format);
    append_formatted(out, format, arguments);
    va_end(arguments);
    mark_as_double(out, start);
}
