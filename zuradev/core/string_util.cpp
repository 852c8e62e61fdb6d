#include "zuradev/core/string_util.h"

#include "base/ascii.h"
#include "base/unicode.h"
#include "base/wildcard.h"
#include "zuradev/core/wide_string.h"

namespace zevur
{

namespace
{

// Builds the result apart, so that the time is linear and "to" may be a view of the text.
template <class Char>
void replaceAll(std::basic_string<Char>& text, std::basic_string_view<Char> from, std::basic_string_view<Char> to)
{
    if (from.empty())
        return;
    std::basic_string<Char> result;
    size_t done = 0;
    for (size_t found; (found = text.find(from, done)) != text.npos; done = found + from.size())
        result.append(text, done, found - done).append(to);
    if (done != 0)
        text = std::move(result.append(text, done));
}

template <class View, class Char, class Visitor>
void forEachPart(View text, const Char* separators, Visitor visit)
{
    while (const Char* separator = text.find_first_of(separators))
    {
        visit(View(text.begin(), separator));
        text = View(separator + 1, text.end());
    }
    visit(text);
}

template <class View, class Char>
void appendNonEmptyParts(View text, const Char* separators, std::vector<View>& out)
{
    forEachPart(text, separators, [&](View part) {
        if (!part.empty())
            out.push_back(part);
    });
}

// What a character means after a backslash.
wchar_t unescaped(wchar_t c)
{
    return c == 't' ? L'\t' : c == 'n' ? L'\n' : c;
}

bool isBlank(wchar_t c)
{
    return c == ' ' || c == '\t';
}

bool isQuote(wchar_t c)
{
    return c == '"' || c == '\'';
}

// Reads up to the first character that ends the word and is not escaped, and leaves the cursor on it.
template <class Predicate>
std::wstring readWord(const wchar_t*& cursor, const wchar_t* end, Predicate endsWord)
{
    std::wstring word;
    while (cursor != end && !endsWord(*cursor))
    {
        wchar_t c = *cursor++;
        if (c != '\\')
            word += c;
        else if (cursor != end)
            word += unescaped(*cursor++);
    }
    return word;
}

bool isUrlSafe(char c)
{
    bool isLetter = ascii_lower(c) != ascii_upper(c);
    return isLetter || is_ascii_digit(char32_t(c)) || const_substring("$-_.!*'(),").find(c);
}

} // namespace

void replace(std::string& text, const_substring from, const_substring to)
{
    replaceAll(text, from.view(), to.view());
}

void replace(std::wstring& text, usubstring from, usubstring to)
{
    replaceAll(text, from.view(), to.view());
}

void replace(std::wstring& text, const_substring from, const_substring to)
{
    replace(text, fromUtf8(from), fromUtf8(to));
}

bool wildcardMatch(usubstring pattern, usubstring text)
{
    if (pattern.empty())
        return text.empty();
    return wildcard_match(convert_wstring_to_utf8_replacing(pattern.data(), pattern.size()),
                          convert_wstring_to_utf8_replacing(text.data(), text.size()));
}

bool wildcardMatchIgnoreCase(usubstring pattern, usubstring text)
{
    return wildcardMatch(lowercase(pattern), lowercase(text));
}

std::wstring escape(usubstring text)
{
    std::wstring result;
    for (wchar_t c : text)
    {
        if (c == '\t' || c == '\n' || c == '"' || c == '\\')
            result += L'\\';
        result += c == '\t' ? L't' : c == '\n' ? L'n' : c;
    }
    return result;
}

std::wstring unescape(usubstring text)
{
    std::wstring result;
    for (size_t i = 0; i < text.size(); ++i)
        result += text[i] == '\\' && i + 1 < text.size() ? unescaped(text[++i]) : text[i];
    return result;
}

void split(usubstring text, const wchar_t* separators, std::vector<usubstring>& out)
{
    appendNonEmptyParts(text, separators, out);
}

void split(const_substring text, const char* separators, std::vector<const_substring>& out)
{
    appendNonEmptyParts(text, separators, out);
}

void splitNoCollate(usubstring text, const wchar_t* separators, std::vector<usubstring>& out)
{
    forEachPart(text, separators, [&](usubstring part) { out.push_back(part); });
}

std::pair<usubstring, usubstring> split(usubstring text, wchar_t separator)
{
    const wchar_t* found = text.find(separator);
    if (!found)
        return {};
    return { { text.begin(), found }, { found + 1, text.end() } };
}

void parse_strings(usubstring text, std::vector<std::wstring>& out)
{
    for (const wchar_t* cursor = text.begin(); cursor != text.end();)
    {
        if (isBlank(*cursor))
            ++cursor;
        else if (isQuote(*cursor))
        {
            wchar_t quote = *cursor++;
            out.push_back(readWord(cursor, text.end(), [quote](wchar_t c) { return c == quote; }));
            if (cursor != text.end())
                ++cursor;
        }
        else
            out.push_back(readWord(cursor, text.end(), [](wchar_t c) { return isBlank(c) || isQuote(c); }));
    }
}

std::string counted(size_t count, const char* one, const char* several)
{
    return std::to_string(count) + ' ' + (count == 1 ? one : several);
}

std::string urlEncode(usubstring text)
{
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (char c : toUtf8(text))
    {
        if (isUrlSafe(c))
            result += c;
        else
            result += { '%', digits[uint8_t(c) >> 4], digits[c & 15] };
    }
    return result;
}

} // namespace zevur
