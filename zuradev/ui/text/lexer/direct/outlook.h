// What a pattern needs of the characters around a position, to rule it out there without running it.
#pragma once

#include "base/ascii.h"
#include "zuradev/core/usubstring.h"

#include <array>
#include <bit>
#include <bitset>
#include <cstdint>
#include <vector>

// A symbol is an ASCII character, or one of these two.
constexpr unsigned beyondAscii = 128;
constexpr unsigned endOfSubject = 129;
constexpr unsigned symbolCount = 130;

using Symbols = std::bitset<symbolCount>;

inline unsigned symbolOf(wchar_t c)
{
    return std::min(unsigned(c), beyondAscii);
}

inline unsigned symbolAt(const wchar_t* position, const wchar_t* end)
{
    return position < end ? symbolOf(*position) : endOfSubject;
}

inline unsigned symbolAfter(const wchar_t* position, const wchar_t* end)
{
    return end - position > 1 ? symbolOf(position[1]) : endOfSubject;
}

// What stands before a position.
enum Before : uint8_t
{
    beforeLineStart,
    beforeWord,
    beforeOther,
    beforeUnknown,
};

constexpr auto beforeOfSymbol = [] {
    std::array<Before, symbolCount> table;
    for (unsigned c = 0; c < symbolCount; ++c)
    {
        bool word = is_ascii_digit(c) || ascii_lower(c) != ascii_upper(c) || c == '_';
        table[c] = c >= beyondAscii ? beforeUnknown : word ? beforeWord : c == '\n' ? beforeLineStart : beforeOther;
    }
    return table;
}();

constexpr bool isBlank(unsigned symbol)
{
    return symbol == ' ' || symbol == '\t';
}

// The text around a position.
struct Surroundings
{
    Before before;
    unsigned first;
    // The symbol after the first. At the start of an indented line that one says little, and this is symbolCount plus
    // the symbol after the indentation.
    unsigned second;
};

// The surroundings in which a match may begin. It may allow too many, never too few.
struct Outlook
{
    static Outlook anything();
    // The outlook of a pattern that begins with one of these characters, and goes on as the other outlook says.
    static Outlook of(const Symbols& some, const Outlook& then);

    const Symbols& anyFirst() const { return first[beforeUnknown]; }
    bool allowsSecond(unsigned code) const
    {
        return code < symbolCount ? second[code] : afterBlanks[code - symbolCount];
    }
    bool allows(Surroundings at) const { return first[at.before][at.first] && allowsSecond(at.second); }

    // Allows only these first symbols after that kind of character.
    void narrow(Before before, const Symbols& symbols) { first[before] &= symbols; }
    Outlook& operator|=(const Outlook& other);
    Outlook& operator&=(const Outlook& other);

    std::array<Symbols, beforeUnknown + 1> first;
    Symbols second;
    Symbols afterBlanks; // the first symbol that is no blank
};

// The outlooks of a list of patterns, laid out so that two look-ups test 64 of them.
class CandidateTable
{
public:
    void add(const Outlook& outlook);
    size_t size() const { return count; }

    // Calls attempt(index) for the patterns that may match, in their order, until one answers true.
    template <class Attempt>
    bool anyOf(Surroundings at, Attempt attempt) const
    {
        size_t offset = 0;
        for (const Block& block : blocks)
        {
            for (uint64_t left = block.first[at.before][at.first] & block.second[at.second]; left; left &= left - 1)
                if (attempt(offset + std::countr_zero(left)))
                    return true;
            offset += blockSize;
        }
        return false;
    }

private:
    static constexpr size_t blockSize = 64;

    struct Block
    {
        uint64_t first[beforeUnknown + 1][symbolCount] = {};
        uint64_t second[2 * symbolCount] = {};
    };

    std::vector<Block> blocks;
    size_t count = 0;
};
