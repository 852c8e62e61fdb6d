// The engine's UTF-32 text: to and from UTF-8, case, numbers, copies and hashes.
#pragma once

#include "base/hash.h"
#include "zuradev/core/usubstring.h"

class memory_arena;

// Strict: what is not valid Unicode gives the empty text, never a part. A document's text may hold a lone surrogate
// and goes through convert_wstring_to_utf8_replacing instead.
std::string toUtf8(zevur::usubstring text);
std::wstring fromUtf8(const_substring text);

// The engine's text and the C++ library's wide text are one type, so both only copy.
std::wstring fromwstring(const std::wstring& text);
std::wstring towstring(const std::wstring& text);

// Each character is mapped on its own, so the length stays.
std::wstring lowercase(zevur::usubstring text);
std::wstring uppercase(zevur::usubstring text);

// The number at the start of the text, after blanks; 0 when there is none.
int atoi(zevur::usubstring text);
double atof(zevur::usubstring text);

// Copies in an arena: without a terminator, and as a view that a terminator follows.
zevur::usubstring u_dupstr(zevur::usubstring text, memory_arena* arena);
zevur::usubstring u_dupcstr(zevur::usubstring text, memory_arena* arena);

// The length counts bytes, four for each character.
inline unsigned MurmurHash2(const void* data, int length, unsigned seed)
{
    return murmurhash2(data, length, seed);
}

// For hash tables keyed by wide text. Together with std::equal_to<> it finds a std::wstring key by a view.
struct usubstring_hash
{
    using is_transparent = void;
    size_t operator()(zevur::usubstring text) const
    {
        return MurmurHash2(text.data(), int(text.size() * sizeof(wchar_t)), 0);
    }
};
