#include "zuradev/ui/text/encoding/decoder.h"

#include "base/log.h"
#include "zuradev/ui/text/encoding/code_page.h"
#include "zuradev/ui/text/encoding/utf16_bytes.h"

#include <cassert>
#include <cstring>
#include <utility>

namespace
{

using enum FileEncoding;
using Bytes = const unsigned char*;

constexpr size_t bytesPerHexLine = 16;

// Two digits for each byte, and a blank or a line feed after every second byte.
constexpr size_t hexLength(size_t byteCount)
{
    return 2 * byteCount + byteCount / 2;
}

// The hexadecimal view needs the most room.
constexpr size_t outputCapacity = hexLength(DecodeBuffer::capacity);

ConversionResult decodeCodePage(const CodePage& page, Bytes& in, Bytes end, wchar_t*& out, size_t room)
{
    size_t count = std::min(size_t(end - in), room);
    out = std::transform(in, in + count, out, [&](unsigned char byte) { return page.characters[byte]; });
    in += count;
    return in == end ? conversionOK : targetExhausted;
}

ConversionResult decodeHexadecimal(Bytes& in, Bytes end, wchar_t*& out, size_t room, bool final)
{
    constexpr char digits[] = "0123456789abcdef";
    while (in != end)
    {
        size_t count = std::min(size_t(end - in), bytesPerHexLine);
        if (count < bytesPerHexLine && !final)
            return sourceExhausted;
        if (room < hexLength(count))
            return targetExhausted;

        room -= hexLength(count);
        for (size_t written = 1; written <= count; ++written, ++in)
        {
            *out++ = digits[*in >> 4];
            *out++ = digits[*in & 0xF];
            if (written % 2 == 0)
                *out++ = written == bytesPerHexLine ? '\n' : ' ';
        }
    }
    return conversionOK;
}

ConversionResult convertUtf8(Bytes& in, Bytes end, wchar_t*& out, wchar_t* outEnd, bool final)
{
    ConversionResult result = ConvertUTF8toUTF32(&in, end, &out, outEnd, strictConversion);
    return final && result == sourceExhausted ? sourceIllegal : result;
}

ConversionResult decodeUtf8(Bytes& in, Bytes end, wchar_t*& out, size_t room, bool final, bool& lost)
{
    for (wchar_t* outEnd = out + room;; ++in)
    {
        ConversionResult result = convertUtf8(in, end, out, outEnd, final);
        if (result != sourceIllegal)
            return result;
        if (out == outEnd)
            return targetExhausted;
        *out++ = '?';
        lost = true;
    }
}

// Consumes nothing when the bytes are not UTF-8 or do not fit.
ConversionResult tryUtf8(FileEncoding& encoding, Bytes& in, Bytes end, wchar_t*& out, size_t room, bool final)
{
    Bytes read = in;
    wchar_t* written = out;
    ConversionResult result = convertUtf8(read, end, written, out + room, final);
    if (result == sourceIllegal || result == targetExhausted)
        return result;

    bool onlyAscii = read - in == written - out;
    if (!onlyAscii)
        encoding = Utf8;
    in = read;
    out = written;
    return result;
}

FileEncoding fallBack(FileEncoding fallback)
{
    FileEncoding encoding = fallback == Undefined ? Windows1252 : fallback;
    log_helper() << "Unable to auto detect encoding, using fallback encoding " << fileEncodingDescription(encoding);
    return encoding;
}

// Only a mark that is there is skipped: a file may be opened "with BOM" and have none.
void readHeader(FileEncoding& encoding, Bytes& in, Bytes end)
{
    encoding = detectEncodingFromHeader(encoding, in, size_t(end - in));
    if (encoding != Hexadecimal)
        in += bomLength(detectBom(in, size_t(end - in)));
}

bool readsAsciiAsItIs(FileEncoding encoding)
{
    return isCodePage(encoding) || encoding == Utf8 || encoding == Utf8WithBom;
}

bool isUtf16(FileEncoding encoding)
{
    return encoding >= Utf16BE && encoding <= Utf16LEWithBom;
}

// Sets lost when it drops or replaces a byte.
ConversionResult decodeKnown(FileEncoding encoding, Bytes& in, Bytes end, wchar_t*& out, size_t room, bool final,
                             bool& lost)
{
    if (isCodePage(encoding))
        return decodeCodePage(EncodeTableGenerator::tables(encoding), in, end, out, room);
    lost |= final && isUtf16(encoding) && (end - in) % 2 != 0;
    switch (encoding)
    {
    case Hexadecimal: return decodeHexadecimal(in, end, out, room, final);
    case Utf16BE:
    case Utf16BEWithBom: return Utf16Bytes<std::endian::big>::decode(in, end, out, room, final);
    case Utf16LE:
    case Utf16LEWithBom: return Utf16Bytes<std::endian::little>::decode(in, end, out, room, final);
    case Utf8:
    case Utf8WithBom: return decodeUtf8(in, end, out, room, final, lost);
    default: return sourceIllegal;
    }
}

} // namespace

ConversionResult decode(FileEncoding& encoding, FileEncoding fallback, Bytes& in, Bytes end, wchar_t*& out, size_t room,
                        bool final)
{
    if (encoding == Undefined)
    {
        if (ConversionResult result = tryUtf8(encoding, in, end, out, room, final); result != sourceIllegal)
            return result;
        encoding = fallBack(fallback);
    }

    bool lost = false;
    return decodeKnown(encoding, in, end, out, room, final, lost);
}

ConversionResult detectAndDecode(FileEncoding& encoding, FileEncoding fallback, Bytes& in, Bytes end, wchar_t*& out,
                                 size_t room, bool final)
{
    readHeader(encoding, in, end);
    return decode(encoding, fallback, in, end, out, room, final);
}

DecodeBuffer::DecodeBuffer(FileEncoding encoding, FileEncoding fallbackEncoding)
    : bytes(std::make_unique_for_overwrite<unsigned char[]>(capacity)),
      characters(std::make_unique_for_overwrite<wchar_t[]>(outputCapacity + 1)), encoding_(encoding),
      fallbackEncoding(fallbackEncoding)
{}

DecodeBuffer::Result DecodeBuffer::decode(size_t count, bool final)
{
    assert(count <= space().size());
    Bytes in = bytes.get();
    Bytes end = in + kept + count;
    wchar_t* out = characters.get();

    bool isFirstPiece = std::exchange(first, false);
    if (isFirstPiece)
    {
        readHeader(encoding_, in, end);
        guessing = encoding_ == Undefined;
    }

    if (guessing && tryUtf8(encoding_, in, end, out, outputCapacity, final) == sourceIllegal)
    {
        bool onlyAsciiSoFar = encoding_ == Undefined;
        guessing = false;
        encoding_ = fallBack(fallbackEncoding);
        if (!isFirstPiece && !(onlyAsciiSoFar && readsAsciiAsItIs(encoding_)))
        {
            first = true;
            kept = outputSize = 0;
            characters[0] = 0;
            return Result::StartAgain;
        }
    }
    if (!guessing)
        decodeKnown(encoding_, in, end, out, outputCapacity, final, lostBytes_);

    *out = 0;
    outputSize = size_t(out - characters.get());
    kept = size_t(end - in);
    std::memmove(bytes.get(), in, kept);
    return Result::Decoded;
}
