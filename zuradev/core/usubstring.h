#pragma once

#include <algorithm>
#include <iosfwd>
#include <string>
#include <string_view>

namespace zevur
{

// A view of UTF-32 text that somebody else owns. It has no terminator, and case is what the locale says it is.
class usubstring
{
public:
    constexpr usubstring() = default;
    constexpr usubstring(const wchar_t* begin, const wchar_t* end) : begin_(begin), end_(end) {}
    constexpr usubstring(std::wstring_view text) : begin_(text.data()), end_(text.data() + text.size()) {}
    constexpr usubstring(const wchar_t* cString) : usubstring(std::wstring_view(cString)) {}
    usubstring(const std::wstring& text) : usubstring(std::wstring_view(text)) {}

    constexpr const wchar_t* begin() const { return begin_; }
    constexpr const wchar_t* end() const { return end_; }
    constexpr const wchar_t* data() const { return begin_; }
    constexpr size_t size() const { return size_t(end_ - begin_); }
    constexpr bool empty() const { return begin_ == end_; }
    constexpr wchar_t operator[](size_t index) const { return begin_[index]; }
    constexpr wchar_t front() const { return *begin_; }
    constexpr wchar_t back() const { return end_[-1]; }

    // The caller keeps start and start + length within the view.
    constexpr usubstring substr(size_t start) const { return { begin_ + start, end_ }; }
    constexpr usubstring substr(size_t start, size_t length) const
    {
        return { begin_ + start, begin_ + start + length };
    }

    std::wstring str() const { return std::wstring(view()); }
    constexpr std::wstring_view view() const { return { begin_, size() }; }

    // Searches answer with a pointer into the view, or null. The zero character is a member of every set.
    const wchar_t* find(wchar_t c) const;
    const wchar_t* rfind(wchar_t c) const;
    const wchar_t* find(usubstring text) const;
    const wchar_t* find_ignore_case(usubstring text) const;
    const wchar_t* find_first_of(const wchar_t* set) const;
    const wchar_t* find_last_of(const wchar_t* set) const;

    bool equals(usubstring other) const { return view() == other.view(); }

    // These, operator< and the searches for a text compare with u_strncmp or u_strnicmp, which stop at a zero.
    bool equalsIgnoreCase(usubstring other) const;
    bool begins_with(usubstring text) const;
    bool ends_with(usubstring text) const;
    bool begins_with_ignore_case(usubstring text) const;
    bool ends_with_ignore_case(usubstring text) const;

private:
    const wchar_t* begin_ = nullptr;
    const wchar_t* end_ = nullptr;
};

inline bool operator==(usubstring a, usubstring b)
{
    return a.equals(b);
}

bool operator<(usubstring a, usubstring b);

// What two overlapping views of one text have in common.
inline usubstring intersection(usubstring a, usubstring b)
{
    return { std::max(a.begin(), b.begin()), std::min(a.end(), b.end()) };
}

// Remove the members of a set of ASCII characters from the ends of a view.
usubstring trim_front(usubstring text, const char* set);
usubstring trim_back(usubstring text, const char* set);
usubstring trim(usubstring text, const char* set);

// Removes the characters for which the predicate holds from both ends, from the front first.
template <class Predicate>
usubstring trim_if(usubstring text, Predicate remove)
{
    while (!text.empty() && remove(text.front()))
        text = text.substr(1);
    while (!text.empty() && remove(text.back()))
        text = text.substr(0, text.size() - 1);
    return text;
}

// A narrow stream gets UTF-8.
std::ostream& operator<<(std::ostream& out, usubstring text);
std::wostream& operator<<(std::wostream& out, usubstring text);

} // namespace zevur
