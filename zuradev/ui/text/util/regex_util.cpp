#include "zuradev/ui/text/util/regex_util.h"

#include "base/ascii.h"

#include <optional>

namespace
{

bool hasOption(const std::wstring& options, wchar_t letter)
{
    return options.find(letter) != options.npos;
}

// Removes the text before the first of the characters, all of it when there is none, and answers with it.
std::wstring_view takeUntil(std::wstring_view& text, const wchar_t* stops)
{
    const std::wstring_view taken = text.substr(0, text.find_first_of(stops));
    text.remove_prefix(taken.size());
    return taken;
}

// Removes a pattern or a format with the slash that closes it. Escapes stay as they are written.
std::optional<std::wstring> takeField(std::wstring_view& text)
{
    for (size_t i = 0; i < text.size(); i += text[i] == '\\' ? 2 : 1)
    {
        if (text[i] == '/')
        {
            std::wstring field(text.substr(0, i));
            text.remove_prefix(i + 1);
            return field;
        }
    }
    return std::nullopt;
}

std::optional<RegexDescriptor> takeTransform(std::wstring_view& text)
{
    for (takeUntil(text, L"/#"); text.starts_with('#'); takeUntil(text, L"/#"))
        takeUntil(text, L"\n");
    if (text.empty())
        return std::nullopt;
    text.remove_prefix(1);

    const auto pattern = takeField(text);
    const auto format = pattern ? takeField(text) : std::nullopt;
    if (!format)
        return std::nullopt;
    return RegexDescriptor{ *pattern, *format, std::wstring(takeUntil(text, L"\n;#")) };
}

} // namespace

std::wstring escapeRegex(zevur::usubstring text)
{
    constexpr std::wstring_view special = L".[]{}+*?|^$()-,=:!\\";
    std::wstring escaped;
    escaped.reserve(text.size());
    for (const wchar_t c : text)
    {
        if (special.find(c) != special.npos)
            escaped += '\\';
        escaped += c;
    }
    return escaped;
}

bool hasBackReferences(zevur::usubstring pattern)
{
    std::vector<zevur::usubstring> references;
    findBackReferences(pattern, references);
    return !references.empty();
}

void findBackReferences(zevur::usubstring pattern, std::vector<zevur::usubstring>& out)
{
    for (size_t i = 0; i + 1 < pattern.size(); i += pattern[i] == '\\' ? 2 : 1)
    {
        const wchar_t* at = pattern.begin() + i;
        if (at[0] == '\\' && is_ascii_digit(at[1]))
            out.emplace_back(at, std::find_if_not(at + 1, pattern.end(), is_ascii_digit));
    }
}

boost::match_flag_type matchFlags(const std::wstring& options)
{
    boost::match_flag_type flags = boost::format_all;
    if (!hasOption(options, 'g'))
        flags |= boost::format_first_only;
    if (!hasOption(options, 'm'))
        flags |= boost::regex_constants::match_single_line;
    return flags;
}

boost::wregex buildRegex(const std::wstring& pattern, const std::wstring& options)
{
    return compileRegex(pattern, boost::wregex::perl | (hasOption(options, 'i') ? boost::wregex::icase : 0));
}

std::wstring rewriteFormatString(const std::wstring& format)
{
    std::wstring rewritten;
    for (size_t i = 0; i < format.size(); ++i)
        if (format[i] != ':' || i == 0 || !is_ascii_digit(format[i - 1]))
            rewritten += format[i];
    return rewritten;
}

void parseRegexes(zevur::usubstring text, std::vector<RegexData>& out)
{
    out.clear();
    std::wstring_view rest = text.view();
    while (const auto transform = takeTransform(rest))
        out.push_back(
            { buildRegex(transform->pattern, transform->options), transform->format, matchFlags(transform->options) });
}
