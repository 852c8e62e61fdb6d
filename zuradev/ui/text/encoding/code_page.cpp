#include "zuradev/ui/text/encoding/code_page.h"

#include "base/log.h"
#include "zuradev/ui/text/encoding/charset_converter.h"

#include <cassert>
#include <mutex>

namespace
{

using enum FileEncoding;

// Where documents are read otherwise than iconv reads them.
constexpr struct
{
    FileEncoding codePage;
    unsigned char byte;
    char16_t character;
} corrections[] = {
    // The usual fallback reads these as the control characters of their values.
    { Windows1252, 0x81, 0x81 },
    { Windows1252, 0x8D, 0x8D },
    { Windows1252, 0x8F, 0x8F },
    { Windows1252, 0x90, 0x90 },
    { Windows1252, 0x9D, 0x9D },
    // As the published mapping has them.
    { MacRoman, 0x7F, 0 },
    { MacRoman, 0xC6, 0x2206 },
    { MacRoman, 0xF0, 0xF8FF },
};

char16_t characterFor(CharsetConverter& toUtf16, unsigned char byte)
{
    // Without a converter the text looks wrong, but is saved as it was read.
    if (!toUtf16.available())
        return byte;

    std::optional<std::string> unit = toUtf16.convert(std::string(1, char(byte)));
    return unit ? char16_t(uint8_t(unit->at(0)) << 8 | uint8_t(unit->at(1))) : 0;
}

} // namespace

const CodePage& EncodeTableGenerator::tables(FileEncoding codePage)
{
    assert(isCodePage(codePage));
    // The memory of a page that is never used is never touched.
    static CodePage pages[size_t(Hexadecimal)];
    static std::once_flag generated[size_t(Hexadecimal)];

    CodePage& page = pages[size_t(codePage)];
    std::call_once(generated[size_t(codePage)], generate, codePage, page);
    return page;
}

void EncodeTableGenerator::generate(FileEncoding codePage, CodePage& page)
{
    CharsetConverter toUtf16(codePageCharset(codePage), "UTF-16BE");
    if (!toUtf16.available())
        log_helper() << "The C library has no converter for " << codePageCharset(codePage);

    for (size_t byte = 0; byte < page.characters.size(); ++byte)
        page.characters[byte] = characterFor(toUtf16, uint8_t(byte));
    for (const auto& correction : corrections)
        if (correction.codePage == codePage)
            page.characters[correction.byte] = correction.character;

    for (size_t byte = 1; byte < page.characters.size(); ++byte)
        if (page.characters[byte] == 0)
            page.characters[byte] = char16_t(CodePage::undefinedBytes + byte);

    // Downwards, so that the lowest byte of a character wins.
    for (size_t byte = page.characters.size(); byte-- > 0;)
        page.bytes[page.characters[byte]] = uint8_t(byte);
}
