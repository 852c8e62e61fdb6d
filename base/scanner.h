#pragma once

#include "base/substring.h"

// A cursor over a text that skips white space and comments, counts lines, and keeps the first error with its place.
struct scanner
{
    // An empty opener means that there are no such comments.
    scanner(const_substring text, const char* line_comment, const char* block_open, const char* block_close);

    // Moves to the next token, or to the end. A block comment that is never closed is no error.
    void advance();

    // The first error stays, and stops the scan by moving to the end.
    void set_error(const char* message);

    const char* cur;
    const char* end;
    const char* line_start;
    unsigned line = 0;         // from 0
    unsigned error_column = 0; // from 0, in bytes
    const char* error = nullptr;
    const_substring line_comment;
    const_substring block_comment_open;
    const_substring block_comment_close;
};

// Reads the string literal at the cursor. A bad escape or a line feed in it records an error at its opening quote.
// Without an opening or a closing quote it answers false and leaves the scanner as it was.
[[nodiscard]] bool parse_string(scanner& s, std::string* out);
