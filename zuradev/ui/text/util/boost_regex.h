// Boost.Regex as the whole program sees it. Include it through this header only: its templates must be the same in
// every file.
#pragma once

#include <cstddef>
#include <string>
#include <utility>

#ifdef BOOST_REGEX_CONFIG_HPP
#error "Boost.Regex was included before this header"
#endif

// Boost gives a search up as too complex after a number of steps, counted over the whole search. While one of these
// lives, that number grows with the text for the searches of this thread, so that a long text alone is no error.
// Searches over strings and pointers need none: they run in Boost's compiled library, which cannot see this limit and
// works one out from their length.
class RegexStateLimit
{
public:
    [[nodiscard]] explicit RegexStateLimit(std::ptrdiff_t textLength)
        : previous(std::exchange(limit, forAnyText + perCharacter * textLength))
    {}
    RegexStateLimit(RegexStateLimit&&) = delete;
    ~RegexStateLimit() { limit = previous; }

    static std::ptrdiff_t current() { return limit; }

private:
    static constexpr std::ptrdiff_t forAnyText = 100'000'000;
    static constexpr std::ptrdiff_t perCharacter = 100;
    static inline thread_local std::ptrdiff_t limit = forAnyText;

    std::ptrdiff_t previous;
};

#define BOOST_REGEX_MAX_STATE_COUNT (::RegexStateLimit::current())
#include <boost/regex.hpp>

// Whoever compiles a pattern from outside does it here, since there are some on which Boost never ends. They are
// refused. Throws a std::runtime_error, as the constructor does.
boost::wregex compileRegex(const std::wstring& pattern, boost::wregex::flag_type flags = boost::wregex::perl);
