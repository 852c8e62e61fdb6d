#include "base/convert_utf.h"

#include <bit>
#include <cstddef>
#include <cstring>
#include <type_traits>

namespace
{

constexpr char32_t first_high_surrogate = 0xD800;
constexpr char32_t first_low_surrogate = 0xDC00;
constexpr char32_t first_supplementary = 0x10000;

// One code point as its source holds it: half a surrogate pair, or a value out of range, is still as it was.
struct decoded
{
    char32_t code_point;
    int length; // in units of the source
    ConversionResult result = conversionOK;
};

constexpr decoded exhausted{ 0, 0, sourceExhausted };
constexpr decoded illegal{ 0, 0, sourceIllegal };

constexpr bool is_continuation(UTF8 byte)
{
    return (byte & 0xC0) == 0x80;
}

template <int Length>
decoded decode_sequence(const UTF8* source, const UTF8* end, char32_t least)
{
    char32_t c = *source & (0x7F >> Length);
#pragma GCC unroll 4
    for (int i = 1; i < Length; ++i)
    {
        if (source + i == end)
            return exhausted;
        if (!is_continuation(source[i]))
            return illegal;
        c = c << 6 | (source[i] & 0x3F);
    }
    return c < least || c > max_code_point || is_surrogate(c) ? illegal : decoded{ c, Length };
}

decoded decode(const UTF8* source, const UTF8* end)
{
    const UTF8 lead = *source;
    if (lead < 0x80)
        return { lead, 1 };
    if (lead < 0xC2)
        return illegal;
    if (lead < 0xE0)
        return decode_sequence<2>(source, end, 0x80);
    if (lead < 0xF0)
        return decode_sequence<3>(source, end, 0x800);
    return lead < 0xF5 ? decode_sequence<4>(source, end, first_supplementary) : illegal;
}

decoded decode(const UTF16* source, const UTF16* end)
{
    const char32_t first = *source;
    if (first < first_high_surrogate || first >= first_low_surrogate)
        return { first, 1 };
    if (source + 1 == end)
        return exhausted;
    const char32_t second = source[1];
    if (!is_surrogate(second) || second < first_low_surrogate)
        return { first, 1 };
    return { first_supplementary + ((first - first_high_surrogate) << 10) + (second - first_low_surrogate), 2 };
}

decoded decode(const UTF32* source, const UTF32*)
{
    return { char32_t(*source), 1 };
}

template <int Length>
int encode_sequence(char32_t c, UTF8* target, ptrdiff_t room)
{
    if (room < Length)
        return 0;
#pragma GCC unroll 4
    for (int i = Length - 1; i > 0; --i, c >>= 6)
        target[i] = UTF8(0x80 | (c & 0x3F));
    target[0] = UTF8(Length == 1 ? c : 0xFF00 >> Length | c);
    return Length;
}

// Each answers the units written, or 0 when the code point does not fit.
int encode(char32_t c, UTF8* target, ptrdiff_t room)
{
    if (c < 0x80)
        return encode_sequence<1>(c, target, room);
    if (c < 0x800)
        return encode_sequence<2>(c, target, room);
    return c < first_supplementary ? encode_sequence<3>(c, target, room) : encode_sequence<4>(c, target, room);
}

int encode(char32_t c, UTF16* target, ptrdiff_t room)
{
    const int length = c < first_supplementary ? 1 : 2;
    if (room < length)
        return 0;
    if (length == 1)
        target[0] = UTF16(c);
    else
    {
        target[0] = UTF16(first_high_surrogate + ((c - first_supplementary) >> 10));
        target[1] = UTF16(first_low_surrogate + (c & 0x3FF));
    }
    return length;
}

int encode(char32_t c, UTF32* target, ptrdiff_t room)
{
    if (room < 1)
        return 0;
    *target = UTF32(c);
    return 1;
}

// Text goes in blocks where it can: loops of a fixed length without branches become vector instructions, and do not
// suffer from the turns between scripts that no branch predictor foresees. Each of these functions converts a whole
// block and moves on, or answers false.
constexpr ptrdiff_t block_length = 16;
constexpr ptrdiff_t source_for_block = block_length + 3; // its last sequence, and a look behind that
constexpr ptrdiff_t room_for_block = block_length * 3 + 1;

template <class Source, class Target>
bool convert_ascii_block(const Source*& source, Target*& target)
{
    Source units[block_length];
    std::memcpy(units, source, sizeof units);
    std::make_unsigned_t<Source> all_bits = 0;
    for (Source unit : units)
        all_bits |= unit;
    if (all_bits >= 0x80)
        return false;

    Target* const out = target;
    for (ptrdiff_t i = 0; i < block_length; ++i)
        out[i] = Target(units[i]);
    source += block_length;
    target += block_length;
    return true;
}

// Decodes at every byte as if a sequence began there, then keeps the results of those where one does.
template <class Target>
bool convert_bmp_block(const UTF8*& source, Target*& target)
{
    uint16_t code_points[block_length];
    uint8_t begins[block_length];
    uint8_t wrong = is_continuation(source[0]);
    for (ptrdiff_t i = 0; i < block_length; ++i)
    {
        const UTF8 lead = source[i], second = source[i + 1], third = source[i + 2];
        const uint8_t followers = is_continuation(second) + (is_continuation(second) & is_continuation(third)) +
                                  (is_continuation(second) & is_continuation(third) & is_continuation(source[i + 3]));
        const uint8_t expected = (lead >= 0xC0) + (lead >= 0xE0);
        const bool overlong = ((lead & 0xFE) == 0xC0) | ((lead == 0xE0) & (second < 0xA0));
        const bool surrogate = (lead == 0xED) & (second >= 0xA0);
        begins[i] = !is_continuation(lead);
        wrong |= (begins[i] & (followers != expected)) | overlong | surrogate | (lead >= 0xF0);

        const uint16_t of_two = (lead & 0x1F) << 6 | (second & 0x3F);
        const uint16_t of_three = of_two << 6 | (third & 0x3F);
        const uint16_t of_several = lead < 0xE0 ? of_two : of_three;
        code_points[i] = lead < 0x80 ? lead : of_several;
    }
    if (wrong)
        return false;

#pragma GCC unroll 16
    for (ptrdiff_t i = 0; i < block_length; ++i)
    {
        *target = Target(code_points[i]);
        target += begins[i];
    }
    source += block_length;
    source += is_continuation(*source);
    source += is_continuation(*source);
    return true;
}

// Writes four bytes for every code point, and lets the next one overwrite those that are too many.
template <class Source>
bool convert_bmp_block(const Source*& source, UTF8*& target)
{
    static_assert(std::endian::native == std::endian::little);
    uint32_t sequences[block_length], lengths[block_length];
    uint32_t wrong = 0;
    for (ptrdiff_t i = 0; i < block_length; ++i)
    {
        const int32_t c = source[i];
        wrong |= (c >> 16) | (c >> 11 == first_high_surrogate >> 11);
        const uint32_t of_two = 0x80C0 | c >> 6 | (c & 0x3F) << 8;
        const uint32_t of_three = 0x8080E0 | c >> 12 | (c & 0xFC0) << 2 | (c & 0x3F) << 16;
        const uint32_t of_several = c < 0x800 ? of_two : of_three;
        sequences[i] = c < 0x80 ? c : of_several;
        lengths[i] = 1 + (c >= 0x80) + (c >= 0x800);
    }
    if (wrong)
        return false;

#pragma GCC unroll 16
    for (ptrdiff_t i = 0; i < block_length; ++i)
    {
        std::memcpy(target, &sequences[i], sizeof sequences[i]);
        target += lengths[i];
    }
    source += block_length;
    return true;
}

template <class Source, class Target>
bool convert_block(const Source*& source, Target*& target)
{
    if constexpr (sizeof(Source) == 1 || sizeof(Target) == 1)
        return convert_ascii_block(source, target) || convert_bmp_block(source, target);
    else
        return convert_ascii_block(source, target);
}

template <class Source, class Target>
[[gnu::flatten]] ConversionResult convert(const Source** source_cursor, const Source* source_end,
                                          Target** target_cursor, Target* target_end, ConversionFlags flags)
{
    const Source* source = *source_cursor;
    Target* target = *target_cursor;
    const auto stop = [&](ConversionResult result) {
        *source_cursor = source;
        *target_cursor = target;
        return result;
    };

    ConversionResult outcome = conversionOK;
    while (source < source_end)
    {
        const bool whole_block = source_end - source >= source_for_block;
        if (whole_block && target_end - target >= room_for_block && convert_block(source, target))
            continue;

        for (const Source* block_end = whole_block ? source + block_length : source_end; source < block_end;)
        {
            auto [c, length, result] = decode(source, source_end);
            if (result != conversionOK)
                return stop(result);
            if (sizeof(Source) > 1 && c >= first_high_surrogate && (is_surrogate(c) || c > max_code_point))
            {
                if (c > max_code_point && sizeof(Target) == 1)
                    outcome = sourceIllegal;
                else if (flags == strictConversion)
                    return stop(sourceIllegal);
                c = replacement_character;
            }

            const int written = encode(c, target, target_end - target);
            if (written == 0)
                return stop(targetExhausted);
            source += length;
            target += written;
        }
    }
    return stop(outcome);
}

} // namespace

ConversionResult ConvertUTF8toUTF16(const UTF8** source, const UTF8* source_end, UTF16** target, UTF16* target_end,
                                    ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

ConversionResult ConvertUTF8toUTF32(const UTF8** source, const UTF8* source_end, UTF32** target, UTF32* target_end,
                                    ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

ConversionResult ConvertUTF16toUTF8(const UTF16** source, const UTF16* source_end, UTF8** target, UTF8* target_end,
                                    ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

ConversionResult ConvertUTF16toUTF32(const UTF16** source, const UTF16* source_end, UTF32** target, UTF32* target_end,
                                     ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

ConversionResult ConvertUTF32toUTF8(const UTF32** source, const UTF32* source_end, UTF8** target, UTF8* target_end,
                                    ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

ConversionResult ConvertUTF32toUTF16(const UTF32** source, const UTF32* source_end, UTF16** target, UTF16* target_end,
                                     ConversionFlags flags)
{
    return convert(source, source_end, target, target_end, flags);
}

bool isLegalUTF8Sequence(const UTF8* source, const UTF8* source_end)
{
    return source < source_end && decode(source, source_end).result == conversionOK;
}
