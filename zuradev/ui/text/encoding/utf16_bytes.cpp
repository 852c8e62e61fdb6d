#include "zuradev/ui/text/encoding/utf16_bytes.h"

#include <cstring>

namespace
{

constexpr char32_t highSurrogates = 0xD800;
constexpr char32_t lowSurrogates = 0xDC00;
constexpr char32_t surrogateMask = 0x3FF; // the ten bits that each half of a pair carries
constexpr char32_t firstPairedCharacter = 0x10000;

// Text without pairs is converted this many characters at a time, in loops that become vector instructions.
constexpr size_t blockLength = 16;

template <std::endian order>
uint16_t inOrder(uint16_t unit)
{
    return order == std::endian::native ? unit : uint16_t(unit << 8 | unit >> 8);
}

template <std::endian order>
uint16_t loadUnit(const unsigned char* bytes)
{
    uint16_t unit;
    std::memcpy(&unit, bytes, sizeof unit);
    return inOrder<order>(unit);
}

template <std::endian order>
void storeUnit(char32_t value, unsigned char* bytes)
{
    uint16_t unit = inOrder<order>(uint16_t(value));
    std::memcpy(bytes, &unit, sizeof unit);
}

bool isAmong(char32_t surrogates, uint16_t unit)
{
    return uint16_t(unit & ~surrogateMask) == surrogates;
}

// Both answer false, having written rubbish, when the block holds a pair.
template <std::endian order>
bool decodeBlock(const unsigned char* __restrict in, wchar_t* __restrict out)
{
    uint16_t pairs = 0;
    for (size_t i = 0; i < blockLength; ++i)
    {
        uint16_t unit = loadUnit<order>(in + 2 * i);
        pairs |= isAmong(highSurrogates, unit);
        out[i] = unit;
    }
    return pairs == 0;
}

template <std::endian order>
bool encodeBlock(const wchar_t* __restrict in, unsigned char* __restrict out)
{
    char32_t allBits = 0;
    for (size_t i = 0; i < blockLength; ++i)
    {
        allBits |= char32_t(in[i]);
        storeUnit<order>(char32_t(in[i]), out + 2 * i);
    }
    return allBits < firstPairedCharacter;
}

template <std::endian order>
ConversionResult decodeUnits(const unsigned char*& in, const unsigned char* end, wchar_t*& out, wchar_t* outEnd,
                             bool final)
{
    while (end - in >= 2)
    {
        size_t count = std::min({ size_t(end - in) / 2, size_t(outEnd - out), blockLength });
        if (count == 0)
            return targetExhausted;
        if (count == blockLength && decodeBlock<order>(in, out))
        {
            in += 2 * blockLength;
            out += blockLength;
            continue;
        }

        for (const unsigned char* stop = in + 2 * count; in < stop; in += 2)
        {
            char32_t c = loadUnit<order>(in);
            if (isAmong(highSurrogates, uint16_t(c)))
            {
                if (end - in < 4 && !final)
                    return sourceExhausted;
                if (end - in >= 4 && isAmong(lowSurrogates, loadUnit<order>(in + 2)))
                {
                    in += 2;
                    c = firstPairedCharacter + ((c & surrogateMask) << 10) + (loadUnit<order>(in) & surrogateMask);
                }
            }
            *out++ = wchar_t(c);
        }
    }

    if (final)
        in = end; // an odd last byte is no character
    return in == end ? conversionOK : sourceExhausted;
}

template <std::endian order>
void encodeCharacters(const wchar_t*& in, const wchar_t* end, unsigned char*& out, unsigned char* outEnd)
{
    while (in != end)
    {
        size_t count = std::min(size_t(end - in), blockLength);
        if (count == blockLength && size_t(outEnd - out) >= 2 * blockLength && encodeBlock<order>(in, out))
        {
            in += blockLength;
            out += 2 * blockLength;
            continue;
        }

        for (const wchar_t* stop = in + count; in != stop; ++in, out += 2)
        {
            char32_t c = char32_t(*in) <= max_code_point ? char32_t(*in) : replacement_character;
            if (outEnd - out < (c < firstPairedCharacter ? 2 : 4))
                return;
            if (c >= firstPairedCharacter)
            {
                storeUnit<order>(highSurrogates + ((c - firstPairedCharacter) >> 10), out);
                out += 2;
                c = lowSurrogates + (c & surrogateMask);
            }
            storeUnit<order>(c, out);
        }
    }
}

} // namespace

template <std::endian order>
ConversionResult Utf16Bytes<order>::decode(const unsigned char*& in, const unsigned char* end, wchar_t*& out,
                                           size_t room, bool final)
{
    // Copies of the pointers stay in registers.
    const unsigned char* read = in;
    wchar_t* written = out;
    ConversionResult result = decodeUnits<order>(read, end, written, out + room, final);
    in = read;
    out = written;
    return result;
}

template <std::endian order>
size_t Utf16Bytes<order>::encode(zevur::usubstring& text, unsigned char* out, size_t room)
{
    const wchar_t* read = text.begin();
    unsigned char* written = out;
    encodeCharacters<order>(read, text.end(), written, out + room);
    text = { read, text.end() };
    return size_t(written - out);
}

template struct Utf16Bytes<std::endian::big>;
template struct Utf16Bytes<std::endian::little>;
