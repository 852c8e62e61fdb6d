#include "zuradev/ui/text/encoding/encoder.h"

#include "base/ascii.h"
#include "zuradev/ui/text/encoding/code_page.h"
#include "zuradev/ui/text/encoding/utf16_bytes.h"

#include <cassert>
#include <utility>

namespace
{

using enum FileEncoding;

constexpr size_t maxBytesPerCharacter = 4;

bool isHexDigit(wchar_t c)
{
    return hex_digit_value(char32_t(c)) >= 0;
}

void skipToHexDigit(zevur::usubstring& text)
{
    text = { std::ranges::find_if(text, isHexDigit), text.end() };
}

size_t encodeCodePage(const CodePage& page, zevur::usubstring& text, unsigned char* out, size_t room)
{
    size_t count = std::min(text.size(), room);
    std::ranges::transform(text.substr(0, count), out, [&](wchar_t c) { return page.byteFor(c); });
    text = text.substr(count);
    return count;
}

size_t encodeHexadecimal(zevur::usubstring& text, unsigned char* out, size_t room)
{
    size_t count = 0;
    for (skipToHexDigit(text); count < room && !text.empty(); skipToHexDigit(text))
    {
        zevur::usubstring second = text.substr(1);
        skipToHexDigit(second);
        if (second.empty())
            break;
        out[count++] = uint8_t(hex_digit_value(char32_t(text[0])) * 16 + hex_digit_value(char32_t(second[0])));
        text = second.substr(1);
    }
    return count;
}

size_t encodeUtf8(zevur::usubstring& text, unsigned char* out, size_t room)
{
    const wchar_t* read = text.begin();
    unsigned char* written = out;
    ConvertUTF32toUTF8(&read, text.end(), &written, out + room, strictConversion);
    text = { read, text.end() };
    return size_t(written - out);
}

} // namespace

bool isRepresentable(FileEncoding encoding, wchar_t c)
{
    if (encoding == Hexadecimal)
        return isHexDigit(c) || c == ' ' || c == '\n';
    return !isCodePage(encoding) || c == 0 || EncodeTableGenerator::tables(encoding).byteFor(c) != 0;
}

size_t encode(FileEncoding encoding, zevur::usubstring& text, unsigned char* out, size_t room)
{
    if (isCodePage(encoding))
        return encodeCodePage(EncodeTableGenerator::tables(encoding), text, out, room);
    switch (encoding)
    {
    case Hexadecimal: return encodeHexadecimal(text, out, room);
    case Utf16BE:
    case Utf16BEWithBom: return Utf16Bytes<std::endian::big>::encode(text, out, room);
    case Utf16LE:
    case Utf16LEWithBom: return Utf16Bytes<std::endian::little>::encode(text, out, room);
    case Utf8:
    case Utf8WithBom: return encodeUtf8(text, out, room);
    default: return 0;
    }
}

EncodeBuffer::EncodeBuffer(FileEncoding encoding, Sink sink)
    : encoding(encoding), sink(std::move(sink)), bytes(std::make_unique_for_overwrite<unsigned char[]>(capacity)),
      filled(bomLength(encoding))
{
    assert(encoding > Undefined && int(encoding) < fileEncodingCount);
    std::copy_n(bomBytes(encoding), filled, bytes.get());
}

void EncodeBuffer::write(zevur::usubstring text)
{
    if (oddDigit)
        completePair(text);

    for (append(text); !text.empty(); append(text))
    {
        if (encoding == Hexadecimal)
        {
            oddDigit = text.front();
            return;
        }
        zevur::usubstring replacement = L"\uFFFD";
        append(replacement);
        text = text.substr(1);
    }
}

bool EncodeBuffer::finish()
{
    flush();
    return !oddDigit;
}

// Encodes the text up to a character that encode refuses.
void EncodeBuffer::append(zevur::usubstring& text)
{
    for (;; flush())
    {
        filled += encode(encoding, text, bytes.get() + filled, capacity - filled);
        if (text.empty() || capacity - filled >= maxBytesPerCharacter)
            return;
    }
}

void EncodeBuffer::completePair(zevur::usubstring& text)
{
    skipToHexDigit(text);
    if (text.empty())
        return;

    const wchar_t digits[] = { std::exchange(oddDigit, 0), text.front() };
    zevur::usubstring pair(std::begin(digits), std::end(digits));
    append(pair);
    text = text.substr(1);
}

void EncodeBuffer::flush()
{
    if (filled != 0)
        sink({ bytes.get(), std::exchange(filled, 0) });
}
