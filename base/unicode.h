// Whole texts between UTF-8 and UTF-32.
#pragma once

#include "base/string_buffer.h"

// These are strict: a text that is not valid Unicode gives the empty text, never a part.
std::wstring convert_utf8_to_wstring(const char* text, size_t n);
// Answers how many code points were written. A text that is invalid or does not fit gives 0, and a 0 in out[0].
size_t convert_utf8_to_wstring(const char* text, size_t n, wchar_t* out, size_t capacity);
std::string convert_wstring_to_utf8(const wchar_t* text, size_t n);
// Replaces what the buffer held.
const_substring convert_wstring_to_utf8(const wchar_t* text, size_t n, string_buffer* out);

// For a document's text, of which one bad code point must not cost the rest: that one becomes U+FFFD.
std::string convert_wstring_to_utf8_replacing(const wchar_t* text, size_t n);
void append_wstring_to_utf8_replacing(const wchar_t* text, size_t n, string_buffer* out);
// The same for text from outside, where each byte that begins no valid sequence becomes U+FFFD.
std::string replace_invalid_utf8(const_substring text);
bool is_valid_utf8(const_substring text);

// Writes up to four bytes and a terminator. False for a surrogate (nothing) and above U+10FFFF (U+FFFD).
bool convert_codepoint_to_utf8(int code_point, char* out);

// The step of next_code_point for what is not ASCII.
char32_t next_multibyte_code_point(const char** cursor, const char* end);

// Reads one code point at *cursor, which is before end, and moves on. A byte that begins no valid sequence is a unit of
// its own and reads as 0xDC00 + byte, which no valid text holds.
inline char32_t next_code_point(const char** cursor, const char* end)
{
    if (static_cast<unsigned char>(**cursor) < 0x80)
        return char32_t(*(*cursor)++);
    return next_multibyte_code_point(cursor, end);
}
