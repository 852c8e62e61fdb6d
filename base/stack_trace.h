// The calling thread's stack as text, for diagnostics.
#pragma once

#include "base/string_buffer.h"

// Captures at most max return addresses and answers how many.
int stack_trace(void** frames, int max);

// Appends a line for each frame, down to that of main, each behind the prefix and the last without a line feed.
void format_stack_trace(void** frames, int count, const_substring prefix, string_buffer* out);

// Appends the stack, indented by a tab, without the innermost 2 + skip frames.
void stack_trace(string_buffer* out, int skip);
void append_trace(std::ostream& out);

// Reports a failed assertion with its stack on standard error, and returns.
void display_assert(const char* expression, const char* file, int line);
