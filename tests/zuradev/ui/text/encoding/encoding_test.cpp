#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/encoding/encoder.h"

#include <gmock/gmock.h>

namespace
{

using enum FileEncoding;
using namespace std::string_literals;

struct Document
{
    std::wstring text;
    FileEncoding encoding;
    int restarts = 0;
};

// Reads a file as a reading thread does, in a first piece and later ones of at most these sizes.
Document load(std::string_view file, FileEncoding encoding, FileEncoding fallback = Undefined,
              size_t firstPiece = SIZE_MAX, size_t laterPieces = SIZE_MAX)
{
    DecodeBuffer buffer(encoding, fallback);
    Document document;
    for (size_t position = 0;;)
    {
        size_t count =
            std::min({ file.size() - position, buffer.space().size(), position == 0 ? firstPiece : laterPieces });
        std::copy_n(file.begin() + position, count, buffer.space().begin());
        position += count;
        if (buffer.decode(count, count == 0) == DecodeBuffer::Result::StartAgain)
        {
            document = { .restarts = document.restarts + 1 };
            position = 0;
            continue;
        }
        document.text.append(buffer.output().begin(), buffer.output().end());
        document.encoding = buffer.encoding();
        if (count == 0)
            return document;
    }
}

std::string save(std::wstring_view text, FileEncoding encoding, size_t piece = SIZE_MAX)
{
    std::string file;
    EncodeBuffer buffer(encoding, [&](auto bytes) { file.append(bytes.begin(), bytes.end()); });
    for (; !text.empty(); text.remove_prefix(std::min(piece, text.size())))
        buffer.write(text.substr(0, piece));
    EXPECT_TRUE(buffer.finish());
    return file;
}

std::vector<FileEncoding> encodingsFrom(FileEncoding first, FileEncoding last)
{
    std::vector<FileEncoding> encodings;
    for (int i = int(first); i <= int(last); ++i)
        encodings.push_back(FileEncoding(i));
    return encodings;
}

// Characters of every length in UTF-8 and UTF-16, between runs that are long enough for the block-wise paths.
const std::wstring unicodeSample = L"A run of plain ASCII, then é€😀𐀀\U0010FFFF\uFFFF\0 и ещё немного кириллицы😀\n"s;

} // namespace

TEST(FileEncoding, IsFoundByItsName)
{
    for (FileEncoding encoding : encodingsFrom(Undefined, Utf8WithBom))
        EXPECT_EQ(fileEncodingFromDescription(fileEncodingDescription(encoding)), encoding);
    EXPECT_EQ(fileEncodingFromDescription(L"utf-8 with bom"), Utf8WithBom);
    EXPECT_EQ(fileEncodingFromDescription(L"UTF8"), Undefined);
    EXPECT_EQ(fileEncodingDescription(FileEncoding(36)).str(), L"Bad File Encoding");
    EXPECT_EQ(fileEncodingDescription(FileEncoding(-1)).str(), L"Bad File Encoding");
}

TEST(FileEncoding, BytesMeanTheseCharacters)
{
    struct
    {
        FileEncoding encoding;
        std::string bytes;
        std::wstring text;
    } cases[] = {
        { Windows1252, "a\x80\x81\x9D", L"a€\x81\x9D" },
        { Iso8859_1, "\x80\xA4", L"\x80¤" },
        { Iso8859_3, "\xA1", L"Ħ" },
        { Iso8859_15, "\xA4\xBC", L"€Œ" },
        { MacRoman, "\x80\xC6\xDB\xF0", L"Ä\u2206€\uF8FF" },
        { Cp437, "\x9B\xDB", L"¢█" },
        { Windows1256, "\x81", L"\u067E" },
        { Iso8859_6, "\xE1", L"\u0641" },
        { Windows1257, "\x80\xC0", L"€Ą" },
        { Iso8859_4, "\xA2\xBD", L"ĸŊ" },
        { Iso8859_14, "\xA1", L"Ḃ" },
        { Windows1250, "\x8C", L"Ś" },
        { Iso8859_2, "\xA6", L"Ś" },
        { Windows1251, "\xC6", L"Ж" },
        { Cp866, "\x86", L"Ж" },
        { Iso8859_5, "\xB6", L"Ж" },
        { Koi8R, "\xF6\xA4", L"Ж╓" },
        { Koi8U, "\xF6\xA4", L"Жє" },
        { Iso8859_13, "\xA1\xC0", L"”Ą" },
        { Windows1253, "\xA2", L"Ά" },
        { Iso8859_7, "\xB6", L"Ά" },
        { Windows1255, "\xF9\xD1\xE0", L"\u05E9\u05C1\u05D0" }, // letter and point stay two characters
        { Iso8859_8, "\xDF\xE0", L"\u2017\u05D0" },
        { Iso8859_10, "\xFF", L"ĸ" },
        { Iso8859_16, "\xAA", L"Ș" },
        { Windows1254, "\x80\xD0", L"€Ğ" },
        { Iso8859_9, "\x80\xD0", L"\x80Ğ" },
        { Windows1258, "a\xEC\xF5", L"a\u0301ơ" },
        { Hexadecimal, "0123456789abcdef\xFF\x00\x0A"s, L"3031 3233 3435 3637 3839 6162 6364 6566\nff00 0a" },
        { Utf16BE, "\x20\xAC\xD8\x3D\xDE\x00"s, L"€😀" },
        { Utf16BEWithBom, "\xFE\xFF\x20\xAC", L"€" },
        { Utf16LE, "\xAC\x20\x3D\xD8\x00\xDE"s, L"€😀" },
        { Utf16LEWithBom, "\xFF\xFE\xAC\x20", L"€" },
        { Utf16BE, "\xDC\x00\xD8\x00\x00z\xD8\x01"s, L"\xDC00\xD800z\xD801" }, // halves of pairs survive
        { Utf8, "\xE2\x82\xAC", L"€" },
        { Utf8WithBom, "\xEF\xBB\xBF\xEF\xBB\xBFz", L"\uFEFFz" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(fileEncodingDescription(c.encoding));
        EXPECT_EQ(load(c.bytes, c.encoding, Undefined, 3, 1).text, c.text);
        EXPECT_EQ(save(c.text, c.encoding), c.bytes);
    }
}

TEST(FileEncoding, CodePagesKeepEveryByte)
{
    std::string allBytes;
    for (int byte = 0; byte < 256; ++byte)
        allBytes += char(byte);

    for (FileEncoding encoding : encodingsFrom(Windows1252, Windows1258))
    {
        SCOPED_TRACE(fileEncodingDescription(encoding));
        std::wstring text = load(allBytes, encoding, Undefined, 1, 1).text;
        ASSERT_EQ(text.size(), allBytes.size());
        std::string saved = save(text, encoding);
        for (size_t i = 0; i < text.size(); ++i)
        {
            EXPECT_EQ(saved[i], allBytes[i]) << i;
            EXPECT_TRUE(isRepresentable(encoding, text[i])) << i;
        }
        EXPECT_EQ(text.substr(0, 0x7F), std::wstring(allBytes.begin(), allBytes.begin() + 0x7F));
    }
    EXPECT_EQ(load("\x81", Windows1250).text, L"\uF781");
}

TEST(FileEncoding, UnicodeSurvivesACutAtEveryPlace)
{
    for (FileEncoding encoding : encodingsFrom(Utf16BE, Utf8WithBom))
    {
        SCOPED_TRACE(fileEncodingDescription(encoding));
        std::string file = save(unicodeSample, encoding);
        EXPECT_EQ(save(unicodeSample, encoding, 1), file);
        for (size_t cut = std::max<size_t>(bomLength(encoding), 1); cut <= file.size(); ++cut)
            ASSERT_EQ(load(file, encoding, Undefined, cut).text, unicodeSample) << cut;
    }
}

TEST(FileEncoding, StaysWithinTheRoomThatItIsGiven)
{
    for (FileEncoding encoding : { Utf8, Utf16BE, Utf16LE, Koi8R, Hexadecimal })
    {
        std::string file = save(unicodeSample, encoding == Hexadecimal ? Utf8 : encoding);
        std::wstring whole = load(file, encoding).text;
        for (size_t room = encoding == Hexadecimal ? 40 : 4; room < 70; ++room)
        {
            SCOPED_TRACE(testing::Message() << fileEncodingDescription(encoding) << ", room " << room);
            std::vector<unsigned char> bytes(file.begin(), file.end());
            std::vector<wchar_t> characters(room);
            std::wstring decoded;
            const unsigned char* in = bytes.data();
            for (ConversionResult result = targetExhausted; result == targetExhausted;)
            {
                wchar_t* out = characters.data();
                result = decode(encoding, Undefined, in, bytes.data() + bytes.size(), out, room, true);
                decoded.append(characters.data(), out);
            }
            ASSERT_EQ(decoded, whole);

            std::string encoded;
            std::vector<unsigned char> piece(room);
            for (zevur::usubstring text = whole; size_t count = encode(encoding, text, piece.data(), room);)
                encoded.append(piece.begin(), piece.begin() + ptrdiff_t(count));
            ASSERT_EQ(encoded, file);
        }
    }
}

TEST(FileEncoding, FilesLongerThanTheBuffersSurvive)
{
    std::wstring text;
    while (text.size() < 2 * DecodeBuffer::capacity)
        text += unicodeSample;
    for (FileEncoding encoding : { Utf8WithBom, Utf16LEWithBom })
        EXPECT_TRUE(load(save(text, encoding), Undefined).text == text);

    random_input random;
    for (size_t size : { DecodeBuffer::capacity, 2 * DecodeBuffer::capacity + 7 })
    {
        std::string binary(size, 0);
        std::generate(binary.begin() + 8, binary.end(), [&] { return char(random.engine()); });
        Document dump = load(binary, Undefined);
        EXPECT_EQ(dump.encoding, Hexadecimal);
        EXPECT_TRUE(save(dump.text, Hexadecimal, 3) == binary);
    }
}

TEST(FileEncoding, DetectsAndCopesWithBadInput)
{
    struct
    {
        std::string bytes;
        FileEncoding given, found;
        std::wstring text;
    } cases[] = {
        { "", Undefined, Undefined, L"" },
        { "plain", Undefined, Undefined, L"plain" },
        { "caf\xC3\xA9", Undefined, Utf8, L"café" },
        { "caf\xE9 x", Undefined, Windows1252, L"café x" },
        { "caf\xE9", Undefined, Windows1252, L"café" },
        { "\xFF\xFEz\0"s, Utf8, Utf16LEWithBom, L"z" },
        { "no mark", Utf8WithBom, Utf8WithBom, L"no mark" },
        { "a\0b\0c\0"s, Undefined, Utf16LE, L"abc" },
        { "\0a\0b\0c"s, Undefined, Utf16BE, L"abc" },
        { "a\0b\0"s, Undefined, Hexadecimal, L"6100 6200 " },
        { std::string(256, 'x') + '\0', Undefined, Undefined, std::wstring(256, 'x') + L'\0' },
        { "caf\xE9 x", Utf8, Utf8, L"caf? x" },
        { "\xC0\x80z\xED\xA0\x80z\xE2\x82", Utf8, Utf8, L"??z???z??" },
        { "a\0b"s, Utf16LE, Utf16LE, L"a" },
        { "a\0\x3D\xD8\0"s, Utf16LE, Utf16LE, L"a\xD83D" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(testing::PrintToString(c.bytes));
        Document document = load(c.bytes, c.given);
        EXPECT_EQ(document.text, c.text);
        EXPECT_EQ(document.encoding, c.found);

        std::wstring text(3 * c.bytes.size(), 0);
        auto* in = reinterpret_cast<const unsigned char*>(c.bytes.data());
        wchar_t* out = text.data();
        FileEncoding encoding = c.given;
        EXPECT_EQ(detectAndDecode(encoding, Undefined, in, in + c.bytes.size(), out, text.size(), true), conversionOK);
        EXPECT_EQ(std::wstring(text.data(), out), c.text);
        EXPECT_EQ(encoding, c.found);
    }

    g_enable_hexadecimal_encoding = false;
    EXPECT_EQ(load("abc\0de"s, Undefined).text, L"abc\0de"s);
    g_enable_hexadecimal_encoding = true;
}

TEST(FileEncoding, AnIllegalByteInAnyPieceGivesTheFallbackForTheWholeFile)
{
    for (FileEncoding fallback : { Windows1251, Utf16LE, Hexadecimal, Utf8 })
    {
        for (std::string file : { "ab\xC3\xA9 cd\xE9 z", "ab cd\xE9 z", "\xC3\xA9 \xE2\x82" })
        {
            for (size_t piece = 1; piece <= file.size(); ++piece)
            {
                log_capture log;
                Document document = load(file, Undefined, fallback, piece, piece);
                EXPECT_EQ(document.text, load(file, fallback).text) << piece;
                EXPECT_EQ(document.encoding, fallback);
                EXPECT_LE(document.restarts, 1);
                EXPECT_THAT(log.lines(), testing::ElementsAre(testing::StartsWith("Unable to auto detect encoding")));
            }
        }
    }
    EXPECT_EQ(load("ab cd\xE9 z", Undefined, Windows1251, 2, 2).restarts, 0);
}

TEST(FileEncoding, KnowsWhatCannotBeSaved)
{
    EXPECT_TRUE(isRepresentable(Windows1252, L'€'));
    EXPECT_FALSE(isRepresentable(Iso8859_1, L'€'));
    EXPECT_FALSE(isRepresentable(Iso8859_1, 0x10041));
    EXPECT_FALSE(isRepresentable(MacRoman, 0x7F));
    EXPECT_TRUE(isRepresentable(Hexadecimal, 'F'));
    EXPECT_FALSE(isRepresentable(Hexadecimal, 'g'));

    EXPECT_EQ(save(L"A b\r\nc\r\nD", Hexadecimal, 1), "\xAB\xCD");
    EncodeBuffer halfAByte(Hexadecimal, [](auto) {});
    halfAByte.write(L"abc ");
    EXPECT_FALSE(halfAByte.finish());

    EXPECT_EQ(save(L"a\xD800\xDC00z\x110000!", Utf8), "a\uFFFD\uFFFDz\uFFFD!");
}
