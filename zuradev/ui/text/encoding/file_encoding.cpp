#include "zuradev/ui/text/encoding/file_encoding.h"

#include <cassert>

std::atomic<bool> g_enable_hexadecimal_encoding = true;

namespace
{

using enum FileEncoding;

struct Names
{
    const wchar_t* description;
    const char* charset = nullptr;
};

// In the order of FileEncoding.
constexpr Names names[] = {
    { L"Undefined" },
    { L"Western (Windows 1252)", "CP1252" },
    { L"Western (ISO 8859-1)", "ISO-8859-1" },
    { L"Western (ISO 8859-3)", "ISO-8859-3" },
    { L"Western (ISO 8859-15)", "ISO-8859-15" },
    { L"Western (Mac Roman)", "MACINTOSH" },
    { L"DOS (CP 437)", "CP437" },
    { L"Arabic (Windows 1256)", "CP1256" },
    { L"Arabic (ISO 8859-6)", "ISO-8859-6" },
    { L"Baltic (Windows 1257)", "CP1257" },
    { L"Baltic (ISO 8859-4)", "ISO-8859-4" },
    { L"Celtic (ISO 8859-14)", "ISO-8859-14" },
    { L"Central European (Windows 1250)", "CP1250" },
    { L"Central European (ISO 8859-2)", "ISO-8859-2" },
    { L"Cyrillic (Windows 1251)", "CP1251" },
    { L"Cyrillic (Windows 866)", "CP866" },
    { L"Cyrillic (ISO 8859-5)", "ISO-8859-5" },
    { L"Cyrillic (KOI8-R)", "KOI8-R" },
    { L"Cyrillic (KOI8-U)", "KOI8-U" },
    { L"Estonian (ISO 8859-13)", "ISO-8859-13" },
    { L"Greek (Windows 1253)", "CP1253" },
    { L"Greek (ISO 8859-7)", "ISO-8859-7" },
    { L"Hebrew (Windows 1255)", "CP1255" },
    { L"Hebrew (ISO 8859-8)", "ISO-8859-8" },
    { L"Nordic (ISO 8859-10)", "ISO-8859-10" },
    { L"Romanian (ISO 8859-16)", "ISO-8859-16" },
    { L"Turkish (Windows 1254)", "CP1254" },
    { L"Turkish (ISO 8859-9)", "ISO-8859-9" },
    { L"Vietnamese (Windows 1258)", "CP1258" },
    { L"Hexadecimal" },
    { L"UTF-16 BE" },
    { L"UTF-16 BE with BOM" },
    { L"UTF-16 LE" },
    { L"UTF-16 LE with BOM" },
    { L"UTF-8" },
    { L"UTF-8 with BOM" },
};
static_assert(std::size(names) == fileEncodingCount);

// A zero among this many bytes at the start makes a file binary.
constexpr size_t binaryProbeLength = 256;
constexpr size_t utf16ProbeLength = 6;

std::string_view bomOf(FileEncoding encoding)
{
    switch (encoding)
    {
    case Utf16BEWithBom: return "\xFE\xFF";
    case Utf16LEWithBom: return "\xFF\xFE";
    case Utf8WithBom: return "\xEF\xBB\xBF";
    default: return {};
    }
}

// Whether the text begins with units below U+0100 whose high byte stands at this index, 0 or 1.
bool looksLikeUtf16(const unsigned char* bytes, size_t n, size_t highByte)
{
    for (size_t i = 0; i < utf16ProbeLength; ++i)
        if (i >= n || (bytes[i] == 0) != (i % 2 == highByte))
            return false;
    return true;
}

} // namespace

zevur::usubstring fileEncodingDescription(FileEncoding encoding)
{
    return size_t(encoding) < std::size(names) ? names[size_t(encoding)].description : L"Bad File Encoding";
}

FileEncoding fileEncodingFromDescription(zevur::usubstring description)
{
    for (int i = 0; i < fileEncodingCount; ++i)
        if (description.equalsIgnoreCase(names[i].description))
            return FileEncoding(i);
    return Undefined;
}

const char* codePageCharset(FileEncoding codePage)
{
    assert(isCodePage(codePage));
    return names[size_t(codePage)].charset;
}

bool hasBom(FileEncoding encoding)
{
    return bomLength(encoding) != 0;
}

size_t bomLength(FileEncoding encoding)
{
    return bomOf(encoding).size();
}

const unsigned char* bomBytes(FileEncoding encoding)
{
    return reinterpret_cast<const unsigned char*>(bomOf(encoding).data());
}

FileEncoding detectBom(const unsigned char* bytes, size_t n)
{
    std::string_view header(reinterpret_cast<const char*>(bytes), n);
    for (FileEncoding encoding : { Utf16LEWithBom, Utf16BEWithBom, Utf8WithBom })
        if (header.starts_with(bomOf(encoding)))
            return encoding;
    return Undefined;
}

FileEncoding detectEncodingFromHeader(FileEncoding given, const unsigned char* bytes, size_t n)
{
    if (FileEncoding marked = detectBom(bytes, n); marked != Undefined && given != Hexadecimal)
        return marked;
    if (given != Undefined)
        return given;
    if (looksLikeUtf16(bytes, n, 1))
        return Utf16LE;
    if (looksLikeUtf16(bytes, n, 0))
        return Utf16BE;

    bool binary = std::count(bytes, bytes + std::min(n, binaryProbeLength), 0) > 0;
    return binary && g_enable_hexadecimal_encoding ? Hexadecimal : Undefined;
}
