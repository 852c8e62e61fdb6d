#pragma once

#include "base/convert_utf.h"
#include "zuradev/core/usubstring.h"

#include <bit>

// UTF-16 as the bytes of a file. Half a surrogate pair passes as the character of its value, in both directions, so
// that a malformed file is saved as it was read. Both operations work as decode and encode do.
template <std::endian order>
struct Utf16Bytes
{
    static ConversionResult decode(const unsigned char*& in, const unsigned char* end, wchar_t*& out, size_t room,
                                   bool final);
    static size_t encode(zevur::usubstring& text, unsigned char* out, size_t room);
};
