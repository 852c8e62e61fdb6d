#pragma once

#include "zuradev/ui/text/token/token_sink.h"
#include "zuradev/ui/text/util/huge_pages.h"

#include <array>
#include <bit>
#include <cstring>

// A cache in front of a collector's table, for texts so large that most of their tokens have been seen before. It knows
// a short token by a copy with one byte for each character, which takes no loop to hash or to compare. What is left is
// waiting for memory, so tokens are looked up some dozens at a time. The table must free no token while this lives.
class RecentTokens
{
public:
    // So many bytes must be readable from the start of a token's copy.
    static constexpr size_t keyLength = 16;

    // A token with a character that has no byte of its own is never remembered.
    static char narrowed(wchar_t c) { return char(c > 0 && c < noByte ? c : noByte); }

    explicit RecentTokens(TokenCollector& out) : out(out), pairs(size_t(1) << indexBits) {}

    // The text must last until the next flush, which is when the collector is sure to have the token.
    [[gnu::always_inline]] void add(zevur::usubstring text, const char* bytes, const TokenKind& kind)
    {
        Key key = keyOf(bytes, text.size(), kind);
        Pair* pair = &pairs[key.hash() >> (64 - indexBits)];
        __builtin_prefetch(pair);
        waiting[waitingCount++] = { key, pair, text, kind.scope };
        if (waitingCount == waiting.size())
            flush();
    }
    void flush();

private:
    static constexpr wchar_t noByte = 0xFF;

    struct Key
    {
        uint64_t hash() const
        {
            return (low ^ (low >> 29)) * 0x9E3779B97F4A7C15 + (high + uintptr_t(state) + scope) * 0xC2B2AE3D27D4EB4F;
        }
        auto bytes() const { return std::bit_cast<std::array<uint8_t, keyLength>>(std::array{ low, high }); }
        bool inTail() const { return scope & 1; }
        bool hasAllCharacters() const;

        uint64_t low = 0, high = 0; // the bytes, and zeros after them
        LexerState* state = nullptr;
        uint32_t scope = 0; // twice its number, and one for a tail
    };
    struct alignas(32) Entry
    {
        bool holds(const Key& other) const;

        [[no_unique_address]] Key key; // leaves its padding to the id
        TokenId id = 0;
    };
    // Two with the same hash, the newer first, in one line of the processor's cache.
    struct alignas(64) Pair : std::array<Entry, 2>
    {};
    struct Lookup
    {
        Key key;
        Pair* pair;
        zevur::usubstring text;
        NameStack scope;
    };

    static Key keyOf(const char* bytes, size_t length, const TokenKind& kind)
    {
        static constexpr auto onesThenZeros = [] {
            std::array<char, 2 * keyLength> mask = {};
            std::fill_n(mask.begin(), keyLength, char(0xFF));
            return mask;
        }();
        uint64_t text[2], mask[2];
        std::memcpy(text, bytes, keyLength);
        std::memcpy(mask, &onesThenZeros[keyLength - std::min(length, keyLength)], keyLength);
        uint32_t scope = kind.scope ? kind.scope->id + 1 : 0;
        return { text[0] & mask[0], text[1] & mask[1], kind.state, 2 * scope + kind.inTail };
    }
    void addFromTable(const Lookup& lookup);

    TokenCollector& out;
    int indexBits = 11;
    HugeVector<Pair> pairs;
    size_t misses = 0;
    std::array<Lookup, 128> waiting;
    size_t waitingCount = 0;
};
