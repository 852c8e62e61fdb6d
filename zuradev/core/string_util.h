// Replacing, matching, escaping and splitting of text.
#pragma once

#include "base/substring.h"
#include "zuradev/core/usubstring.h"

#include <utility>
#include <vector>

namespace zevur
{

// Replaces every occurrence, from the left. Inserted text is not searched again, and an empty "from" changes nothing.
void replace(std::string& text, const_substring from, const_substring to);
void replace(std::wstring& text, usubstring from, usubstring to);
void replace(std::wstring& text, const_substring from, const_substring to);

// Whether the whole text matches. "*" stands for any run of characters and "?" for one; neither can be escaped.
bool wildcardMatch(usubstring pattern, usubstring text);
bool wildcardMatchIgnoreCase(usubstring pattern, usubstring text);

// Convert a text to its form with \t, \n, \" and \\, and back. Any other character after a backslash stands for itself.
std::wstring escape(usubstring text);
std::wstring unescape(usubstring text);

// Append the parts between the separators: split drops the empty ones, splitNoCollate keeps them.
// The zero character is always a separator.
void split(usubstring text, const wchar_t* separators, std::vector<usubstring>& out);
void split(const_substring text, const char* separators, std::vector<const_substring>& out);
void splitNoCollate(usubstring text, const wchar_t* separators, std::vector<usubstring>& out);

// The text before and after the first separator. Without one, both are empty.
std::pair<usubstring, usubstring> split(usubstring text, wchar_t separator);

// Appends the words of a command line. Backslashes escape as in unescape, and a quoted text is a word of its own.
void parse_strings(usubstring text, std::vector<std::wstring>& out);

// Such as "1 file" and "2 files".
std::string counted(size_t count, const char* one, const char* several);

// The UTF-8 form, with "%XX" for every byte that may not stand in a URL as it is.
std::string urlEncode(usubstring text);

} // namespace zevur
