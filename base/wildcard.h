// Patterns with "*" (any run of code points) and "?" (one code point), and filters made of them.
#pragma once

#include "base/substring.h"

#include <vector>

// The empty pattern matches everything. "imatch" ignores ASCII case.
bool wildcard_match(const_substring pattern, const_substring text);
bool wildcard_imatch(const_substring pattern, const_substring text);

enum pattern_classification : int
{
    suffix_pattern, // "*" and a plain ending
    name_pattern,   // any other without "/"
    path_pattern,   // holds a "/"
};

struct parsed_pattern
{
    std::string text;
    pattern_classification classification = name_pattern;

    bool operator==(const parsed_pattern&) const = default;
};

parsed_pattern parse_pattern(const_substring text);

// Passes what matches no exclusion and, unless that list is empty, one inclusion.
struct include_exclude_filter
{
    std::vector<parsed_pattern> include;
    std::vector<parsed_pattern> exclude;

    bool operator==(const include_exclude_filter&) const = default;
};

// Tests of a folder's entry. A path pattern sees dir/name and, unless it begins with "*" or "/", may match from any
// component on. A list matches when one of its patterns does.
bool wildcard_imatch(const_substring pattern, pattern_classification c, const_substring name, const_substring dir);
bool wildcard_imatch(const std::vector<parsed_pattern>& patterns, const_substring name, const_substring dir);
bool wildcard_imatch(const include_exclude_filter& filter, const_substring name, const_substring dir);

// Tests of a whole path, which every pattern must match as it is written.
bool wildcard_imatch(const_substring pattern, pattern_classification c, const_substring path);
bool wildcard_imatch(const std::vector<parsed_pattern>& patterns, const_substring path);
bool wildcard_imatch(const include_exclude_filter& filter, const_substring path);
