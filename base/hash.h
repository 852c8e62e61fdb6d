#pragma once

#include "base/substring.h"

#include <cstdint>

// MurmurHash2, 32 bits.
uint32_t murmurhash2(const void* data, int length, uint32_t seed);

// For hash tables keyed by text. Together with std::equal_to<> it finds a std::string key by a view.
struct substring_hash
{
    using is_transparent = void;
    size_t operator()(const_substring text) const { return murmurhash2(text.data(), int(text.size()), 0); }
};

// The MD5 digest as 16 bytes, and as 32 lower-case digits with a terminator.
void md5(const void* data, size_t length, unsigned char* digest);
void md5hex(const void* data, size_t length, char* out);
