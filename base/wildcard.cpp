#include "base/wildcard.h"

#include "base/ascii.h"
#include "base/string_buffer.h"
#include "base/unicode.h"

namespace
{

// Only the last "*" is ever gone back to, which is enough and keeps the time quadratic at worst.
template <class Fold>
bool match(const_substring pattern, const_substring text, Fold fold)
{
    if (pattern.empty())
        return true;

    const char* p = pattern.begin();
    const char* t = text.begin();
    const char* after_star = nullptr;
    const char* star_end = nullptr; // of what the star has taken so far
    while (t != text.end())
    {
        if (p != pattern.end())
        {
            const char32_t wanted = next_code_point(&p, pattern.end());
            if (wanted == '*')
            {
                if (p == pattern.end())
                    return true;
                after_star = p;
                star_end = t;
                continue;
            }
            const char32_t found = next_code_point(&t, text.end());
            if (wanted == '?' || fold(wanted) == fold(found))
                continue;
        }
        if (!after_star)
            return false;
        next_code_point(&star_end, text.end());
        p = after_star;
        t = star_end;
    }
    return std::all_of(p, pattern.end(), [](char c) { return c == '*'; });
}

template <class... Subject>
bool any_matches(const std::vector<parsed_pattern>& patterns, Subject... subject)
{
    return std::ranges::any_of(
        patterns, [&](const parsed_pattern& p) { return wildcard_imatch(p.text, p.classification, subject...); });
}

template <class... Subject>
bool passes(const include_exclude_filter& filter, Subject... subject)
{
    return (filter.include.empty() || any_matches(filter.include, subject...)) &&
           !any_matches(filter.exclude, subject...);
}

} // namespace

bool wildcard_match(const_substring pattern, const_substring text)
{
    return match(pattern, text, [](char32_t c) { return c; });
}

bool wildcard_imatch(const_substring pattern, const_substring text)
{
    return match(pattern, text, [](char32_t c) { return ascii_lower(c); });
}

parsed_pattern parse_pattern(const_substring text)
{
    if (text.find('/'))
        return { text.str(), path_pattern };
    const bool is_suffix = text.size() >= 2 && text.front() == '*' && !text.substr(1).find_first_of("*?");
    return { text.str(), is_suffix ? suffix_pattern : name_pattern };
}

bool wildcard_imatch(const_substring pattern, pattern_classification c, const_substring name, const_substring dir)
{
    if (c != path_pattern)
        return wildcard_imatch(pattern, c, name);

    string_buffer path(dir);
    path.push_back('/');
    path.append(name);
    if (pattern.begins_with("*") || pattern.begins_with("/"))
        return wildcard_imatch(pattern, path);

    string_buffer anywhere("*/");
    anywhere.append(pattern);
    anywhere.push_back('*');
    return wildcard_imatch(anywhere, path);
}

bool wildcard_imatch(const std::vector<parsed_pattern>& patterns, const_substring name, const_substring dir)
{
    return any_matches(patterns, name, dir);
}

bool wildcard_imatch(const include_exclude_filter& filter, const_substring name, const_substring dir)
{
    return passes(filter, name, dir);
}

bool wildcard_imatch(const_substring pattern, pattern_classification c, const_substring path)
{
    return c == suffix_pattern ? path.ends_with_ignore_case(pattern.substr(1)) : wildcard_imatch(pattern, path);
}

bool wildcard_imatch(const std::vector<parsed_pattern>& patterns, const_substring path)
{
    return any_matches(patterns, path);
}

bool wildcard_imatch(const include_exclude_filter& filter, const_substring path)
{
    return passes(filter, path);
}
