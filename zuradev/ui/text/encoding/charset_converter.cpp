#include "zuradev/ui/text/encoding/charset_converter.h"

constexpr size_t maxBytesPerCharacter = 4;

CharsetConverter::~CharsetConverter()
{
    if (available())
        iconv_close(handle);
}

std::optional<std::string> CharsetConverter::convert(std::string_view text)
{
    if (!available())
        return std::nullopt;

    std::string result((text.size() + 1) * maxBytesPerCharacter, 0);
    char* in = const_cast<char*>(text.data());
    char* out = result.data();
    size_t unread = text.size();
    size_t room = result.size();
    bool converted = iconv(handle, &in, &unread, &out, &room) == 0;
    // The Hebrew and Vietnamese converters hold a letter back until they know that no accent follows it.
    bool flushed = iconv(handle, nullptr, nullptr, &out, &room) == 0;
    if (!converted || !flushed)
        return std::nullopt;

    result.resize(result.size() - room);
    return result;
}
