#include "ui/settings/value_parser.h"

#include "base/ascii.h"
#include "base/scanner.h"
#include "ui/settings/error.h"

#include <charconv>
#include <cstdlib>

namespace
{

constexpr char expected_value[] = "Expected value";

bool fail(scanner& s, const char* message)
{
    s.set_error(message);
    return false;
}

bool is_at(const scanner& s, char c)
{
    return s.cur != s.end && *s.cur == c;
}

bool take(scanner& s, char c)
{
    bool found = is_at(s, c);
    s.cur += found;
    return found;
}

bool take(scanner& s, std::string_view word)
{
    bool found = std::string_view(s.cur, s.end).starts_with(word);
    s.cur += found ? word.size() : 0;
    return found;
}

void skip_digits(scanner& s)
{
    while (s.cur != s.end && is_ascii_digit(char32_t(*s.cur)))
        ++s.cur;
}

// The bits are those of an unsigned number, so that every 64-bit one can be written. Beyond that, all are set.
int64_t to_integer(const_substring run)
{
    bool negative = run.front() == '-';
    uint64_t magnitude = 0;
    if (std::from_chars(run.begin() + negative, run.end(), magnitude).ec == std::errc::result_out_of_range)
        return -1;
    return int64_t(negative ? -magnitude : magnitude);
}

double to_double(const_substring run)
{
    double number = 0;
    if (std::from_chars(run.begin(), run.end(), number).ec == std::errc::result_out_of_range)
        return std::strtod(run.str().c_str(), nullptr); // tells infinity from zero
    return number;
}

// Every run of digits may be empty.
value parse_number(scanner& s)
{
    const char* start = s.cur;
    take(s, '-');
    skip_digits(s);
    const char* integer_end = s.cur;
    if (take(s, '.'))
        skip_digits(s);
    if (take(s, 'e') || take(s, 'E'))
    {
        if (!take(s, '+'))
            take(s, '-');
        skip_digits(s);
    }
    if (s.cur == integer_end)
        return to_integer({ start, s.cur });
    return to_double({ start, s.cur });
}

// The cursor is on the opening bracket, and parse_item finds it on the first byte of each item.
template <class ItemParser>
bool parse_items(scanner& s, char closing, ItemParser parse_item)
{
    ++s.cur;
    s.advance();
    if (take(s, closing))
        return true;
    while (parse_item())
    {
        s.advance();
        if (take(s, closing))
            return true;
        if (s.cur == s.end)
            return fail(s, "Expected character");
        if (!take(s, ','))
            return fail(s, "Unexpected character, expected a comma or closing bracket");
        s.advance();
        if (is_at(s, closing))
            return fail(s, "Trailing comma before closing bracket");
    }
    return false;
}

bool parse_array(scanner& s, int depth, value_array& elements)
{
    return parse_items(s, ']', [&] { return parse_value(s, depth + 1, &elements.emplace_back()); });
}

bool parse_map(scanner& s, int depth, value_map& members)
{
    return parse_items(s, '}', [&] {
        if (s.cur == s.end)
            return fail(s, "Expected string");
        std::string key;
        if (!parse_string(s, &key))
            return false;
        s.advance();
        if (!take(s, ':'))
            return fail(s, "Expected ':'");
        // The hint saves the search in files that we wrote, whose keys are sorted.
        return parse_value(s, depth + 1, &members.try_emplace(members.end(), std::move(key))->second);
    });
}

} // namespace

scanner value_scanner(const_substring text)
{
    return { text, "//", "/*", "*/" };
}

bool parse_value(scanner& s, int depth, value* out)
{
    if (depth > max_value_depth)
        return fail(s, "Maximum stack depth exceeded");
    s.advance();
    if (s.cur == s.end)
    {
        *out = value();
        return false;
    }

    if (*s.cur == '"')
        return parse_string(s, &(*out = std::string()).as_string());
    if (*s.cur == '[')
        return parse_array(s, depth, (*out = value_array()).as_vector());
    if (*s.cur == '{')
        return parse_map(s, depth, (*out = value_map()).as_map());

    if (*s.cur == '-' || is_ascii_digit(char32_t(*s.cur)))
        *out = parse_number(s);
    else if (take(s, "true"))
        *out = true;
    else if (take(s, "false"))
        *out = false;
    else if (take(s, "null"))
        *out = value();
    else
        return fail(s, expected_value);
    return true;
}

bool parse_value(const_substring text, value* out, int* line, int* column, const char** message)
{
    // Only the first error counts, so each step may assume that those before it went well.
    scanner s = value_scanner(text);
    if (text.empty())
        s.set_error("No data");
    value result; // apart from *out, into which the text may point
    if (!parse_value(s, 1, &result))
        s.set_error(expected_value);
    s.advance();
    if (s.cur != s.end)
        s.set_error("Unexpected trailing characters");

    if (!s.error)
    {
        *out = std::move(result);
        return true;
    }
    *out = value();
    if (line)
        *line = int(s.line);
    if (column)
        *column = int(s.error_column);
    if (message)
        *message = s.error;
    return false;
}

bool parse_value(const_substring text, const std::string& file, value* out, error* failure)
{
    int line, column;
    const char* message;
    if (parse_value(text, out, &line, &column, &message))
        return true;
    failure->message = message;
    failure->add_context(file, line, column);
    return false;
}
