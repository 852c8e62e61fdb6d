#include "base/scanner.h"

#include "base/ascii.h"
#include "base/string_buffer.h"
#include "base/unicode.h"

namespace
{

constexpr int unicode_escape_digits = 4;

bool skip(scanner& s, const_substring delimiter)
{
    if (delimiter.empty() || *s.cur != delimiter.front() || !const_substring(s.cur, s.end).begins_with(delimiter))
        return false;
    s.cur += delimiter.size();
    return true;
}

char take_byte(scanner& s)
{
    const char c = *s.cur++;
    if (c == '\n')
    {
        ++s.line;
        s.line_start = s.cur;
    }
    return c;
}

const char* end_of_plain_text(const char* p, const char* end)
{
    while (p != end && *p != '"' && *p != '\\' && *p != '\n')
        ++p;
    return p;
}

// These two read at *p, move on, and answer an error message or null.
const char* read_unicode_escape(const char** p, const char* end, string_buffer* text)
{
    int code_point = 0;
    for (int i = 0; i < unicode_escape_digits; ++i)
    {
        const int digit = *p == end ? -1 : hex_digit_value(*(*p)++);
        if (digit < 0)
            return "\\u requires exactly 4 hex digits to follow";
        code_point = code_point * 16 + digit;
    }

    char bytes[5];
    if (!convert_codepoint_to_utf8(code_point, bytes))
        return "Invalid codepoint";
    text->append(bytes, code_point == 0 ? 1 : std::strlen(bytes));
    return nullptr;
}

const char* read_escape(const char** p, const char* end, string_buffer* text)
{
    constexpr std::string_view letters = "\"/\\bfnrt";
    constexpr std::string_view meanings = "\"/\\\b\f\n\r\t";

    const char letter = *(*p)++;
    if (letter == 'u')
        return read_unicode_escape(p, end, text);
    const size_t index = letters.find(letter);
    if (index == std::string_view::npos)
        return "Invalid escape";
    text->push_back(meanings[index]);
    return nullptr;
}

} // namespace

scanner::scanner(const_substring text, const char* line_comment, const char* block_open, const char* block_close)
    : cur(text.begin()), end(text.end()), line_start(text.begin()), line_comment(line_comment),
      block_comment_open(block_open), block_comment_close(block_close)
{}

void scanner::advance()
{
    while (cur != end)
    {
        if (*cur == ' ' || *cur == '\t' || *cur == '\n' || *cur == '\r')
            take_byte(*this);
        else if (skip(*this, line_comment))
            while (cur != end && *cur != '\n')
                ++cur;
        else if (skip(*this, block_comment_open))
            while (cur != end && !skip(*this, block_comment_close))
                take_byte(*this);
        else
            return;
    }
}

void scanner::set_error(const char* message)
{
    if (error)
        return;
    error = message;
    error_column = unsigned(cur - line_start);
    cur = end;
}

bool parse_string(scanner& s, std::string* out)
{
    if (s.cur == s.end || *s.cur != '"')
        return false;

    string_buffer text;
    for (const char* p = s.cur + 1; p != s.end;)
    {
        const char* stop = end_of_plain_text(p, s.end);
        if (stop == s.end)
            break;
        text.append({ p, stop });
        p = stop + 1;
        if (*stop == '"')
        {
            text.copy_to(out);
            s.cur = p;
            return true;
        }

        if (*stop == '\\' && p == s.end)
            break;
        if (const char* error = *stop == '\n' ? "Unexpected newline" : read_escape(&p, s.end, &text))
        {
            s.set_error(error);
            break;
        }
    }
    return false;
}
