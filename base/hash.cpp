#include "base/hash.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace
{

constexpr size_t md5_block_size = 64;
constexpr size_t md5_digest_size = 16;

using md5_state = std::array<uint32_t, 4>;

void md5_add_block(md5_state& state, const unsigned char* block)
{
    static constexpr int rotations[4][4] = {
        { 7, 12, 17, 22 }, { 5, 9, 14, 20 }, { 4, 11, 16, 23 }, { 6, 10, 15, 21 }
    };
    static const auto sines = [] {
        std::array<uint32_t, 64> table;
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = uint32_t(std::ldexp(std::abs(std::sin(double(i + 1))), 32));
        return table;
    }();

    uint32_t words[16];
    std::memcpy(words, block, sizeof words);

    auto [a, b, c, d] = state;
    for (int step = 0; step < 64; ++step)
    {
        const int round = step / 16;
        const uint32_t mixes[] = { (b & c) | (~b & d), (d & b) | (~d & c), b ^ c ^ d, c ^ (b | ~d) };
        const int word_indices[] = { step, 5 * step + 1, 3 * step + 5, 7 * step };
        const uint32_t sum = a + mixes[round] + sines[step] + words[word_indices[round] % 16];
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, rotations[round][step % 4]);
    }
    state = { state[0] + a, state[1] + b, state[2] + c, state[3] + d };
}

} // namespace

uint32_t murmurhash2(const void* data, int length, uint32_t seed)
{
    constexpr uint32_t multiplier = 0x5bd1e995;
    const auto* bytes = static_cast<const unsigned char*>(data);

    uint32_t hash = seed ^ uint32_t(length);
    for (; length >= 4; bytes += 4, length -= 4)
    {
        uint32_t word;
        std::memcpy(&word, bytes, sizeof word);
        word *= multiplier;
        word ^= word >> 24;
        hash = (hash * multiplier) ^ (word * multiplier);
    }
    if (length > 0)
    {
        for (int i = 0; i < length; ++i)
            hash ^= uint32_t(bytes[i]) << 8 * i;
        hash *= multiplier;
    }

    hash ^= hash >> 13;
    hash *= multiplier;
    return hash ^ hash >> 15;
}

void md5(const void* data, size_t length, unsigned char* digest)
{
    md5_state state = { 0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476 };
    const auto* bytes = static_cast<const unsigned char*>(data);
    const uint64_t bit_count = uint64_t(length) * 8;
    for (; length >= md5_block_size; bytes += md5_block_size, length -= md5_block_size)
        md5_add_block(state, bytes);

    // The rest, one set bit and the bit count fill one or two more blocks.
    unsigned char tail[2 * md5_block_size] = {};
    std::copy_n(bytes, length, tail);
    tail[length] = 0x80;
    const size_t tail_size = length + 1 + sizeof bit_count <= md5_block_size ? md5_block_size : sizeof tail;
    std::memcpy(tail + tail_size - sizeof bit_count, &bit_count, sizeof bit_count);
    for (size_t at = 0; at < tail_size; at += md5_block_size)
        md5_add_block(state, tail + at);

    std::memcpy(digest, state.data(), md5_digest_size);
}

void md5hex(const void* data, size_t length, char* out)
{
    unsigned char digest[md5_digest_size];
    md5(data, length, digest);
    for (unsigned char byte : digest)
        out += std::snprintf(out, 3, "%02x", byte);
}
