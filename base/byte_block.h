// Looks at sixteen bytes in one step.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

constexpr size_t byte_block_size = 16;

// Bit i tells whether byte i of the block is one of the wanted ones. The whole block must be readable.
template <class... Chars>
uint32_t find_in_block(const char* block, Chars... wanted)
{
#ifdef __SSE2__
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block));
    return uint32_t(_mm_movemask_epi8((_mm_cmpeq_epi8(bytes, _mm_set1_epi8(wanted)) | ...)));
#else
    uint32_t found = 0;
    for (size_t i = 0; i < byte_block_size; ++i)
        found |= uint32_t(((block[i] == wanted) || ...)) << i;
    return found;
#endif
}

// The first byte that is one of the wanted ones, or the end.
template <class... Chars>
const char* find_any_of(const char* p, const char* end, Chars... wanted)
{
    for (; size_t(end - p) >= byte_block_size; p += byte_block_size)
        if (uint32_t found = find_in_block(p, wanted...))
            return p + std::countr_zero(found);
    while (p != end && ((*p != wanted) && ...))
        ++p;
    return p;
}
