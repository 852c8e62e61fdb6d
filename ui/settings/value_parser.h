// Reads the text of a value: JSON with comments, without trailing commas, nested at most max_value_depth deep.
#pragma once

#include "ui/settings/value.h"

struct error;
struct scanner;

inline constexpr int max_value_depth = 512;

// On failure *out is null, and those of the others that are given receive the place of the first error (both from 0,
// the column in bytes) and its message, a static text.
[[nodiscard]] bool parse_value(const_substring text, value* out, int* line = nullptr, int* column = nullptr,
                               const char** message = nullptr);

// The same for the text of a file. On failure *failure gets the message and the place; its operation is the caller's.
[[nodiscard]] bool parse_value(const_substring text, const std::string& file, value* out, error* failure);

// A scanner that knows the comments of this syntax.
scanner value_scanner(const_substring text);

// Reads the one value at the cursor; that of a whole text has depth 1. It fails without recording an error where the
// text ends too early or a key is no string, which the caller reports as "Expected value".
[[nodiscard]] bool parse_value(scanner& s, int depth, value* out);
