#pragma once

#include "base/substring.h"

#include <exception>

// A language file (grammar, colour scheme, metadata, snippet) that cannot be used, and why.
class ParseException : public std::exception
{
public:
    // The message is UTF-8. It is cut to 255 bytes, between two characters, so that it still decodes for the user.
    explicit ParseException(const_substring text)
    {
        size_t length = std::min(text.size(), sizeof message - 1);
        while (length > 0 && length < text.size() && (text[length] & 0xC0) == 0x80)
            --length;
        std::copy_n(text.begin(), length, message);
    }

    const char* what() const noexcept override { return message; }

private:
    char message[256] = {};
};
