#include "application/find/file_pattern.h"

#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/token/search_pattern.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/util/pattern_outline.h"

namespace
{

std::vector<literal> make_literals(const PatternOutline& outline, bool ignore_case)
{
    std::vector<literal> literals;
    for (const std::wstring& text : outline.required)
        literals.push_back(make_literal(text, ignore_case));
    return literals;
}

} // namespace

struct file_pattern::compiled
{
    static std::unique_ptr<compiled> make(const std::wstring& text, unsigned find_flags)
    {
        unsigned flags = 0;
        const std::wstring source = buildRegex(text, find_flags & FIND_REGEX, find_flags & FIND_CASE_SENSITIVE,
                                               find_flags & FIND_WHOLE_WORD, flags);
        try
        {
            return std::make_unique<compiled>(source, flags);
        }
        catch (const std::exception& error)
        {
            throw RegexError(error.what(), source);
        }
    }

    compiled(const std::wstring& source, unsigned flags)
        : regex(compileSearchPattern(source, flags)),
          outline(flags & LITERAL ? PatternOutline::ofText(source) : PatternOutline::ofRegex(source)),
          in_bytes(make_literals(outline, flags & IGNORECASE)),
          in_text(make_text_finder(make_literals(outline, flags & IGNORECASE)))
    {}

    const boost::wregex regex;
    const PatternOutline outline;
    byte_filter in_bytes;
    const literal_finder<wchar_t> in_text;
};

file_pattern::file_pattern(const std::wstring& text, unsigned flags) : pattern(compiled::make(text, flags)) {}

file_pattern::~file_pattern() = default;

bool file_pattern::may_match(std::string_view bytes, FileEncoding encoding, FileEncoding fallback)
{
    return pattern->outline.required.empty() || pattern->in_bytes.may_hold(bytes, encoding, fallback);
}

void file_pattern::find_all(std::wstring_view text, const match_function& found) const
{
    if (pattern->outline.required.empty() || !pattern->outline.withinLine)
    {
        find_in_range(text, 0, text.size(), found);
        return;
    }
    for (size_t at = 0; (at = pattern->in_text.find(text, at)) != text.npos;)
    {
        // With its line feed, so that what looks behind the last character finds what is there.
        const size_t start = text.rfind('\n', at) + 1;
        at = std::min(text.find('\n', at), text.size() - 1) + 1;
        if (!find_in_range(text, start, at, found))
            return;
    }
}

bool file_pattern::find_in_range(std::wstring_view text, size_t start, size_t end, const match_function& found) const
{
    const wchar_t* const base = text.data();
    const wchar_t* position = base + start;
    boost::wcmatch groups;
    auto flags = boost::match_not_dot_newline;
    for (bool first = true; boost::regex_search(position, base + end, groups, pattern->regex, flags, base);
         first = false)
    {
        const wchar_t *const from = groups[0].first, *const to = groups[0].second;
        if (from < position || from > to)
            throw std::runtime_error("An assertion moves the start of the match");

        // As in a document, an empty match right behind another does not count.
        if ((first || to != position) && !found(size_t(from - base)))
            return false;
        position = to;
        flags = boost::match_not_dot_newline;
        if (from == to)
            flags |= boost::regex_constants::match_not_initial_null;
    }
    return true;
}
