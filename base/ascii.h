// Character tests that know ASCII only, whatever the locale says.
#pragma once

template <class Char>
constexpr Char ascii_lower(Char c)
{
    return c >= 'A' && c <= 'Z' ? Char(c + ('a' - 'A')) : c;
}

template <class Char>
constexpr Char ascii_upper(Char c)
{
    return c >= 'a' && c <= 'z' ? Char(c - ('a' - 'A')) : c;
}

constexpr bool is_ascii_digit(char32_t c)
{
    return c >= '0' && c <= '9';
}

// 0 to 15 for a hexadecimal digit of either case, -1 for anything else.
constexpr int hex_digit_value(char32_t c)
{
    if (is_ascii_digit(c))
        return int(c - '0');
    c = ascii_lower(c);
    return c >= 'a' && c <= 'f' ? int(c - 'a') + 10 : -1;
}
