#include "base/substring.h"

#include "base/ascii.h"

#include <cstring>
#include <ostream>

namespace
{

constexpr auto same_case = [](char c) { return c; };
constexpr auto any_case = [](char c) { return ascii_lower(c); };

// Like strncmp and strncasecmp, but blind to the locale and safe for a null view.
template <class Fold>
bool matches_at(const char* place, const_substring text, Fold fold)
{
    for (char c : text)
    {
        if (fold(*place++) != fold(c))
            return false;
        if (c == '\0')
            break;
    }
    return true;
}

template <class Char, class Fold>
Char* search(basic_substring<Char> within, const_substring text, Fold fold)
{
    if (text.size() > within.size())
        return nullptr;
    for (size_t at = 0; at <= within.size() - text.size(); ++at)
        if (matches_at(within.begin() + at, text, fold))
            return within.begin() + at;
    return nullptr;
}

template <class Fold>
int difference(const_substring a, const_substring b, Fold fold)
{
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (const int d = static_cast<signed char>(fold(a[i])) - static_cast<signed char>(fold(b[i])))
            return d;
    return int(a.size()) - int(b.size());
}

bool is_member(char c, const char* set)
{
    return std::strchr(set, c) != nullptr;
}

} // namespace

template <class Char>
Char* basic_substring<Char>::find(char c) const
{
    const size_t at = view().find(c);
    return at == std::string_view::npos ? nullptr : begin_ + at;
}

template <class Char>
Char* basic_substring<Char>::rfind(char c) const
{
    const size_t at = view().rfind(c);
    return at == std::string_view::npos ? nullptr : begin_ + at;
}

template <class Char>
Char* basic_substring<Char>::find(const_substring text) const
{
    return search(*this, text, same_case);
}

template <class Char>
Char* basic_substring<Char>::find_ignore_case(const_substring text) const
{
    return search(*this, text, any_case);
}

template <class Char>
Char* basic_substring<Char>::find_first_of(const char* set) const
{
    for (Char& c : *this)
        if (is_member(c, set))
            return &c;
    return nullptr;
}

template <class Char>
Char* basic_substring<Char>::find_last_of(const char* set) const
{
    for (Char* p = end_; p != begin_;)
        if (is_member(*--p, set))
            return p;
    return nullptr;
}

template <class Char>
bool basic_substring<Char>::begins_with(const_substring text) const
{
    return text.size() <= size() && matches_at(begin_, text, same_case);
}

template <class Char>
bool basic_substring<Char>::ends_with(const_substring text) const
{
    return text.size() <= size() && matches_at(end_ - text.size(), text, same_case);
}

template <class Char>
bool basic_substring<Char>::begins_with_ignore_case(const_substring text) const
{
    return text.size() <= size() && matches_at(begin_, text, any_case);
}

template <class Char>
bool basic_substring<Char>::ends_with_ignore_case(const_substring text) const
{
    return text.size() <= size() && matches_at(end_ - text.size(), text, any_case);
}

template <class Char>
int basic_substring<Char>::compare(const_substring other) const
{
    return difference(*this, other, same_case);
}

template <class Char>
int basic_substring<Char>::icompare(const_substring other) const
{
    return difference(*this, other, any_case);
}

template class basic_substring<const char>;
template class basic_substring<char>;

const_substring trim_front(const_substring text, const char* set)
{
    while (!text.empty() && is_member(text.front(), set))
        text = text.substr(1);
    return text;
}

const_substring trim_back(const_substring text, const char* set)
{
    while (!text.empty() && is_member(text.back(), set))
        text = text.substr(0, text.size() - 1);
    return text;
}

const_substring trim(const_substring text, const char* set)
{
    return trim_front(trim_back(text, set), set);
}

std::ostream& operator<<(std::ostream& out, const_substring text)
{
    return out << text.view();
}
