#pragma once

#include "base/substring.h"

#include <vector>

// What travels on a clipboard beside a text that was copied here. Other processes can write it, so it is not trusted.
struct clipboard_record
{
    static constexpr const char* type = "corvane-text-extra";

    // Another version or an absurd size gives the defaults. So does each field that is missing or cut short.
    static clipboard_record read(const_substring bytes);
    std::string bytes() const;

    bool operator==(const clipboard_record&) const = default;

    bool line_wise = false; // whole lines, which were copied with nothing selected
    std::string syntax;
    std::string leading_indentation; // between the start of the line and a single selection
    // The bytes that each caret copied. Between each two is a line feed.
    std::vector<int32_t> lengths;
};
