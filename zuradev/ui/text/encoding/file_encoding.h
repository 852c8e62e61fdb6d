// The encodings in which documents are read and saved: their numbers, names and byte-order marks.
#pragma once

#include "zuradev/core/usubstring.h"

#include <atomic>
#include <cstdint>

enum class FileEncoding : int32_t
{
    Undefined, // to be detected; never written

    Windows1252,
    Iso8859_1,
    Iso8859_3,
    Iso8859_15,
    MacRoman,
    Cp437,
    Windows1256,
    Iso8859_6,
    Windows1257,
    Iso8859_4,
    Iso8859_14,
    Windows1250,
    Iso8859_2,
    Windows1251,
    Cp866,
    Iso8859_5,
    Koi8R,
    Koi8U,
    Iso8859_13,
    Windows1253,
    Iso8859_7,
    Windows1255,
    Iso8859_8,
    Iso8859_10,
    Iso8859_16,
    Windows1254,
    Iso8859_9,
    Windows1258,

    Hexadecimal, // any bytes, shown as lines of digits

    Utf16BE,
    Utf16BEWithBom,
    Utf16LE,
    Utf16LEWithBom,
    Utf8,
    Utf8WithBom,
};

constexpr int fileEncodingCount = int(FileEncoding::Utf8WithBom) + 1;

// The name for people and for settings, such as "Western (Windows 1252)".
zevur::usubstring fileEncodingDescription(FileEncoding encoding);
// Ignores case. Undefined for an unknown name.
FileEncoding fileEncodingFromDescription(zevur::usubstring description);

constexpr bool isCodePage(FileEncoding encoding)
{
    return encoding >= FileEncoding::Windows1252 && encoding <= FileEncoding::Windows1258;
}

constexpr bool allCharactersRepresentable(FileEncoding encoding)
{
    return !isCodePage(encoding) && encoding != FileEncoding::Hexadecimal;
}

// The name by which iconv knows a code page.
const char* codePageCharset(FileEncoding codePage);

bool hasBom(FileEncoding encoding);
size_t bomLength(FileEncoding encoding);
const unsigned char* bomBytes(FileEncoding encoding); // null without a mark

// The encoding whose mark the bytes begin with, or Undefined.
FileEncoding detectBom(const unsigned char* bytes, size_t n);

// What the first bytes of a file say. A mark wins over any given encoding but Hexadecimal; without either, zero bytes
// tell UTF-16 and binary files from the rest, which stay Undefined.
FileEncoding detectEncodingFromHeader(FileEncoding given, const unsigned char* bytes, size_t n);

// Whether detection may choose the hexadecimal view.
extern std::atomic<bool> g_enable_hexadecimal_encoding;
