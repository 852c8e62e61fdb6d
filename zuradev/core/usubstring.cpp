#include "zuradev/core/usubstring.h"

#include "zuradev/core/wide_c_string.h"
#include "zuradev/core/wide_string.h"

#include <cstring>
#include <ostream>

namespace zevur
{

namespace
{

using Comparison = int(const wchar_t*, const wchar_t*, size_t);

template <Comparison compare>
bool beginsWith(usubstring text, usubstring part)
{
    return part.size() <= text.size() && compare(part.data(), text.data(), part.size()) == 0;
}

template <Comparison compare>
bool endsWith(usubstring text, usubstring part)
{
    return part.size() <= text.size() && beginsWith<compare>(text.substr(text.size() - part.size()), part);
}

template <Comparison compare>
const wchar_t* findText(usubstring text, usubstring part)
{
    for (size_t start = 0; start + part.size() <= text.size(); ++start)
        if (beginsWith<compare>(text.substr(start), part))
            return text.begin() + start;
    return nullptr;
}

const wchar_t* pointerTo(usubstring text, size_t index)
{
    return index == std::wstring_view::npos ? nullptr : text.begin() + index;
}

std::wstring_view withTerminator(const wchar_t* set)
{
    return { set, u_strlen(set) + 1 };
}

bool isInAsciiSet(wchar_t c, const char* set)
{
    return char32_t(c) <= 127 && std::strchr(set, c);
}

} // namespace

const wchar_t* usubstring::find(wchar_t c) const
{
    return pointerTo(*this, view().find(c));
}

const wchar_t* usubstring::rfind(wchar_t c) const
{
    return pointerTo(*this, view().rfind(c));
}

const wchar_t* usubstring::find(usubstring text) const
{
    return findText<u_strncmp>(*this, text);
}

const wchar_t* usubstring::find_ignore_case(usubstring text) const
{
    return findText<u_strnicmp>(*this, text);
}

const wchar_t* usubstring::find_first_of(const wchar_t* set) const
{
    return pointerTo(*this, view().find_first_of(withTerminator(set)));
}

const wchar_t* usubstring::find_last_of(const wchar_t* set) const
{
    return pointerTo(*this, view().find_last_of(withTerminator(set)));
}

bool usubstring::equalsIgnoreCase(usubstring other) const
{
    return size() == other.size() && begins_with_ignore_case(other);
}

bool usubstring::begins_with(usubstring text) const
{
    return beginsWith<u_strncmp>(*this, text);
}

bool usubstring::ends_with(usubstring text) const
{
    return endsWith<u_strncmp>(*this, text);
}

bool usubstring::begins_with_ignore_case(usubstring text) const
{
    return beginsWith<u_strnicmp>(*this, text);
}

bool usubstring::ends_with_ignore_case(usubstring text) const
{
    return endsWith<u_strnicmp>(*this, text);
}

bool operator<(usubstring a, usubstring b)
{
    int order = u_strncmp(a.data(), b.data(), std::min(a.size(), b.size()));
    return order != 0 ? order < 0 : a.size() < b.size();
}

usubstring trim_front(usubstring text, const char* set)
{
    while (!text.empty() && isInAsciiSet(text.front(), set))
        text = text.substr(1);
    return text;
}

usubstring trim_back(usubstring text, const char* set)
{
    while (!text.empty() && isInAsciiSet(text.back(), set))
        text = text.substr(0, text.size() - 1);
    return text;
}

usubstring trim(usubstring text, const char* set)
{
    return trim_front(trim_back(text, set), set);
}

std::ostream& operator<<(std::ostream& out, usubstring text)
{
    return out << toUtf8(text);
}

std::wostream& operator<<(std::wostream& out, usubstring text)
{
    return out << text.view();
}

} // namespace zevur
