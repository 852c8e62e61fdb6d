// Appends the text of a value to a buffer, for value_parser.h to read. Doubles keep 12 digits. One that is not finite
// has no text and becomes null, and so does an array or a map that is nested too deep.
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/value.h"

// Writes the value on one line, for command strings.
void write_value(const value& v, string_buffer* out);

// These write one item a line, indented by tabs, for files that people read.
void write_pretty_value(const value& v, string_buffer* out); // with a line feed at the end
void write_pretty_value_indented(const value& v, string_buffer* out, int depth);
// Writes a key and its value, as they stand in an outermost map.
void write_pretty_member(const std::string& key, const value& v, string_buffer* out);

// Writes a string literal, in which only line feeds, quotes and backslashes are escaped.
void write_string(const_substring text, string_buffer* out);
// The same without the quotes around it.
void write_escaped(const_substring text, string_buffer* out);

// Text as from printf, cut to 511 bytes.
[[gnu::format(printf, 2, 3)]] void formatted_append(string_buffer* out, const char* format, ...);
// Adds ".0" to what would otherwise be read back as an integer.
[[gnu::format(printf, 2, 3)]] void formatted_decimal_append(string_buffer* out, const char* format, ...);
