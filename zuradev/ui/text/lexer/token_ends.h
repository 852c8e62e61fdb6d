// Where tokens end within a run of one scope: a token is a word with the blanks after it, a row of tabs, or one other
// separator.
#pragma once

#include "base/byte_block.h"
#include "zuradev/ui/text/lexer/direct/outlook.h"

#include <utility>

// The other separators, each of which is a token of its own.
constexpr std::string_view loneSeparators = "\n()-.<>[]";

inline bool isSeparator(wchar_t c)
{
    static constexpr auto table = [] {
        std::array<bool, symbolCount> separators = {};
        separators[' '] = separators['\t'] = true;
        for (char separator : loneSeparators)
            separators[separator] = true;
        return separators;
    }();
    return table[symbolOf(c)];
}

inline const wchar_t* endOfToken(const wchar_t* begin, const wchar_t* end)
{
    const wchar_t* position = begin;
    while (position != end && !isSeparator(*position))
        ++position;
    if (position == end || (position != begin && *position != ' '))
        return position;

    wchar_t separator = *position++;
    if (separator == ' ' || separator == '\t')
        while (position != end && *position == separator)
            ++position;
    return position;
}

// Finds the places that endOfToken would, without a branch for each character.
class TokenStarts
{
public:
    // Text is cut so many characters at a time, one for each bit of a word.
    static constexpr size_t stride = 64;

    // Bit i tells whether a token begins with byte i. The strides follow each other.
    uint64_t next(const char* bytes)
    {
        const uint64_t lone = findLoneSeparators(bytes, std::make_index_sequence<loneSeparators.size()>());
        const uint64_t tabs = find(bytes, '\t');
        const uint64_t blanks = find(bytes, ' ');
        return lone | after(lone, lastLone) | (tabs ^ after(tabs, lastTabs)) | (after(blanks, lastBlanks) & ~blanks);
    }

private:
    template <class... Chars>
    static uint64_t find(const char* bytes, Chars... wanted)
    {
        uint64_t found = 0;
#pragma GCC unroll 4
        for (size_t at = 0; at < stride; at += byte_block_size)
            found |= uint64_t(find_in_block(bytes + at, wanted...)) << at;
        return found;
    }

    template <size_t... index>
    static uint64_t findLoneSeparators(const char* bytes, std::index_sequence<index...>)
    {
        return find(bytes, loneSeparators[index]...);
    }

    static uint64_t after(uint64_t places, uint64_t& last)
    {
        return places << 1 | std::exchange(last, places) >> (stride - 1);
    }

    uint64_t lastLone = 0, lastTabs = 0, lastBlanks = 0;
};
