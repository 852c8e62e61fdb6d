// The regular expressions of language files: Oniguruma, Ruby syntax, over UTF-32.
#pragma once

#include "base/ref_counted.h"
#include "zuradev/core/usubstring.h"

#include <atomic>
#include <exception>
#include <memory>
#include <string>

struct re_pattern_buffer;
struct re_registers;

namespace oniguruma
{
// The one flag of a pattern: it never matches the empty text.
constexpr unsigned int ignore_empty_matches = 1;

// A pattern that does not compile, or a search that the library gave up. The message is cut to 255 bytes.
class regex_error : public std::exception
{
public:
    explicit regex_error(const std::string& text) { text.copy(message, sizeof message - 1); }
    const char* what() const noexcept override { return message; }

private:
    char message[256] = {};
};

// One compiled pattern, which any number of threads may search with at once.
class RE : public non_virtual_ref_counted<RE>
{
public:
    explicit RE(re_pattern_buffer* compiled) : compiled(compiled) {}
    RE(const RE&) = delete;
    ~RE();

    re_pattern_buffer* const compiled;
    // A search has had to be given up. It may happen in every line, and is worth one message.
    std::atomic<bool> ran_away = false;
};

// A share of a compiled pattern, or of none.
class wregex
{
public:
    wregex() = default;
    explicit wregex(RE* compiled) : re(compiled) {}
    // Throws regex_error.
    wregex(const zevur::usubstring& pattern, unsigned int flags);

    // The capture groups, and one for the whole match.
    int mark_count() const;
    RE* get() const { return re.get(); }

private:
    SP<RE> re;
};

// Where the last search with it found the match (group 0) and its groups.
class wcmatch
{
public:
    wcmatch();
    wcmatch(const wcmatch&) = delete;
    wcmatch& operator=(const wcmatch&) = delete;
    ~wcmatch();

    bool matched(int group) const;
    // A group that took no part is empty, at the start of the subject.
    const wchar_t* begin(int group) const;
    const wchar_t* end(int group) const;
    zevur::usubstring str(int group) const { return { begin(group), end(group) }; }

private:
    friend bool regex_search(const wchar_t*, const wchar_t*, const wchar_t*, const wchar_t*, wcmatch&, const wregex&);

    const wchar_t* subject = nullptr;
    re_registers* region;
};

// Finds the first match from start to limit; anchors and look-around see the whole subject.
// Throws regex_error for an empty regex, and when the pattern backtracks beyond all reason.
bool regex_search(const wchar_t* start, const wchar_t* limit, const wchar_t* subject_begin, const wchar_t* subject_end,
                  wcmatch& match, const wregex& regex);
// Whether a match begins at the first character; it need not reach the last. Throws as a search does.
bool matches_at_start(zevur::usubstring subject, const wregex& regex);

// The pattern with "\x7F" and "\033" written as "\x{7F}" and "\x{1B}". The library would take them for single bytes, a
// quarter of a character, so every pattern goes through this before it is compiled.
std::wstring rewrite_byte_escapes(zevur::usubstring pattern);
} // namespace oniguruma
