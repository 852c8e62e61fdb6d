// Helpers around regular expressions: literal text, back references, and transforms (/pattern/format/options).
#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/util/boost_regex.h"

#include <string>
#include <vector>

// A pattern that matches the text and nothing else.
std::wstring escapeRegex(zevur::usubstring text);

// A back reference is a backslash that is not itself escaped, with all the digits that follow it.
bool hasBackReferences(zevur::usubstring pattern);
void findBackReferences(zevur::usubstring pattern, std::vector<zevur::usubstring>& out);

// The options of a transform are letters: "i" ignores case, "g" replaces every match, "m" lets "^" and "$" match at
// line breaks. Others are ignored.
boost::match_flag_type matchFlags(const std::wstring& options);
// Throws boost::regex_error.
boost::wregex buildRegex(const std::wstring& pattern, const std::wstring& options);

// Drops every colon that follows a digit, which turns the conditional "(?1:text)" into Boost's "(?1text)".
std::wstring rewriteFormatString(const std::wstring& format);

// A transform as it is written.
struct RegexDescriptor
{
    std::wstring pattern;
    std::wstring format;
    std::wstring options;
};

// A transform that is ready for boost::regex_replace. Copies share the compiled pattern.
struct RegexData
{
    boost::wregex regex;
    std::wstring format;
    boost::match_flag_type flags = boost::match_default;

    bool operator==(const RegexData&) const = default;
};

// Replaces out by the transforms of a list in which each ends with ";" or its line, and "#" begins a comment. One that
// is unfinished is dropped. Throws boost::regex_error.
void parseRegexes(zevur::usubstring text, std::vector<RegexData>& out);
