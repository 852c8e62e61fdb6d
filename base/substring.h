#pragma once

#include <algorithm>
#include <cstddef>
#include <iosfwd>
#include <string>
#include <string_view>
#include <type_traits>

template <class Char>
class basic_substring;

using const_substring = basic_substring<const char>;
using substring = basic_substring<char>;

template <class T, class... Types>
concept one_of = (std::is_same_v<T, Types> || ...);

// A view of UTF-8 bytes that somebody else owns. It has no terminator, and "ignore case" means ASCII case.
template <class Char>
class basic_substring
{
    static constexpr bool read_only = std::is_const_v<Char>;

public:
    constexpr basic_substring() = default;
    constexpr basic_substring(Char* begin, Char* end) : begin_(begin), end_(end) {}
    constexpr basic_substring(Char* c_string) : begin_(c_string), end_(c_string + std::string_view(c_string).size()) {}
    basic_substring(std::conditional_t<read_only, const std::string, std::string>& text)
        : begin_(text.data()), end_(text.data() + text.size())
    {}
    // A read-only view is also made from a writable one and from a standard view.
    template <one_of<substring, std::string_view> View>
    constexpr basic_substring(View text) requires(read_only) : begin_(text.data()), end_(text.data() + text.size())
    {}

    constexpr Char* begin() const { return begin_; }
    constexpr Char* end() const { return end_; }
    constexpr Char* data() const { return begin_; }
    constexpr size_t size() const { return size_t(end_ - begin_); }
    constexpr bool empty() const { return begin_ == end_; }
    constexpr Char& operator[](size_t index) const { return begin_[index]; }
    constexpr Char& front() const { return *begin_; }
    constexpr Char& back() const { return end_[-1]; }

    // The caller keeps pos and pos + n within the view.
    constexpr basic_substring substr(size_t pos) const { return { begin_ + pos, end_ }; }
    constexpr basic_substring substr(size_t pos, size_t n) const { return { begin_ + pos, begin_ + pos + n }; }

    std::string str() const { return std::string(view()); }
    constexpr std::string_view view() const { return { begin_, size() }; }

    // Searches answer with a pointer into the view, or null. A zero byte is a member of every set.
    Char* find(char c) const;
    Char* rfind(char c) const;
    Char* find(const_substring text) const;
    Char* find_ignore_case(const_substring text) const;
    Char* find_first_of(const char* set) const;
    Char* find_last_of(const char* set) const;

    // These and the searches for a text compare as C does: a zero byte at the same place in both ends it as equal.
    bool begins_with(const_substring text) const;
    bool ends_with(const_substring text) const;
    bool begins_with_ignore_case(const_substring text) const;
    bool ends_with_ignore_case(const_substring text) const;

    // The difference of the first bytes that differ, taken as signed, else of the lengths.
    int compare(const_substring other) const;
    int icompare(const_substring other) const;

private:
    Char* begin_ = nullptr;
    Char* end_ = nullptr;
};

inline bool operator==(const_substring a, const_substring b)
{
    return a.view() == b.view();
}

inline bool operator<(const_substring a, const_substring b)
{
    return a.compare(b) < 0;
}

// Remove the members of a set from the ends of a view.
const_substring trim_front(const_substring text, const char* set);
const_substring trim_back(const_substring text, const char* set);
const_substring trim(const_substring text, const char* set);

template <std::same_as<substring> Writable>
substring trim_front(Writable text, const char* set)
{
    return text.substr(text.size() - trim_front(const_substring(text), set).size());
}

template <std::same_as<substring> Writable>
substring trim_back(Writable text, const char* set)
{
    return text.substr(0, trim_back(const_substring(text), set).size());
}

template <std::same_as<substring> Writable>
substring trim(Writable text, const char* set)
{
    return trim_front(trim_back(text, set), set);
}

// What two overlapping views of one text have in common.
template <class Char>
basic_substring<Char> intersection(basic_substring<Char> a, basic_substring<Char> b)
{
    return { std::max(a.begin(), b.begin()), std::min(a.end(), b.end()) };
}

std::ostream& operator<<(std::ostream& out, const_substring text);
