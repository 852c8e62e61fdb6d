// Colours: bytes for drawing, floats for blending. Neither is premultiplied.
#pragma once

#include <bit>
#include <compare>
#include <cstdint>
#include <iosfwd>

struct color
{
    uint8_t r = 0, g = 0, b = 0, a = 0; // an alpha of 255 is opaque

    // As one word, with red in the lowest byte.
    constexpr uint32_t packed() const { return std::bit_cast<uint32_t>(*this); }

    auto operator<=>(const color&) const = default;
};

inline constexpr color opaque_white = { 255, 255, 255, 255 };

// Every channel runs from 0 to 1.
struct fcolor
{
    float r = 0, g = 0, b = 0, a = 0;

    // Cuts off; it does not round.
    explicit operator color() const
    {
        return { uint8_t(r * 255), uint8_t(g * 255), uint8_t(b * 255), uint8_t(a * 255) };
    }

    bool operator==(const fcolor&) const = default;
};

constexpr fcolor to_fcolor(color c)
{
    return { c.r / 255.f, c.g / 255.f, c.b / 255.f, c.a / 255.f };
}

// t is the share of a: 1 gives a, and 0 gives b.
fcolor lerp(float t, fcolor a, fcolor b);

// Hue, saturation and value stand in r, g and b. All three results are opaque.
fcolor rgb_to_hsv(fcolor c);
fcolor hsv_to_rgb(fcolor c);
fcolor darken(fcolor c, float factor);

// (r g b a)
std::ostream& operator<<(std::ostream& out, color c);
std::ostream& operator<<(std::ostream& out, fcolor c);
