// Forward search through a document, by regular expression or for plain text.
#pragma once

#include "zuradev/ui/text/token/token_sequence.h"

#include <exception>

// Flags of a search. Other bits are ignored.
constexpr unsigned LITERAL = 1; // pattern and replacement are plain text
constexpr unsigned IGNORECASE = 2;

// A pattern does not compile.
class RegexError : public std::exception
{
public:
    RegexError(const char* reason, const std::wstring& pattern);

    // UTF-8.
    const char* what() const noexcept override { return message; }

private:
    char message[256] = {};
};

// A search has grown too complex, or has used up its time.
class SearchGivenUp : public RegexError
{
    using RegexError::RegexError;
};

// One pattern, in Perl's syntax, at work on a text that does not change meanwhile. "." matches no line feed.
// Whatever goes wrong comes as a standard exception.
class TextSearch
{
public:
    TextSearch(const TokenSequence& text, const std::wstring& pattern, unsigned flags);
    ~TextSearch();

    // The pattern sees the range as a whole text; the next match is the first at or after the position. A range that
    // ends with a line feed does not hold the line behind it: there is neither an empty match nor a "$". One that
    // reaches beyond the end of the text does.
    void start(SelectionRegion range, int64_t position);
    // An empty match is never followed by another at the same place.
    std::optional<SelectionRegion> next();
    // To be called in place of those two. The last match in the range that begins before the position.
    std::optional<SelectionRegion> lastBefore(SelectionRegion range, int64_t position);

    // The text to put in place of the last match, where "$1" stands for its first group.
    std::wstring replacement(const std::wstring& format) const;

private:
    struct Matcher;

    std::unique_ptr<Matcher> matcher;
};
