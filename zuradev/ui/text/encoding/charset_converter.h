#pragma once

#include <iconv.h>
#include <optional>
#include <string>
#include <string_view>

// Converts short texts from one character set to another with the C library's iconv. One thread at a time.
class CharsetConverter
{
public:
    CharsetConverter(const char* from, const char* to) : handle(iconv_open(to, from)) {}
    CharsetConverter(const CharsetConverter&) = delete;
    CharsetConverter& operator=(const CharsetConverter&) = delete;
    ~CharsetConverter();

    // Whether the C library knows both character sets.
    bool available() const { return handle != iconv_t(-1); }

    // The whole text, or nothing when any of it is illegal or has no counterpart.
    std::optional<std::string> convert(std::string_view text);

private:
    iconv_t handle;
};
