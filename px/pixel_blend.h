// Arithmetic on single pixels, 0xAARRGGBB and premultiplied.
#pragma once

#include <cstdint>

// All four channels times factor / 255, rounded.
constexpr uint32_t scale_pixel(uint32_t pixel, uint32_t factor)
{
    // Two channels at a time, each with a spare byte above it.
    const auto scale_pair = [factor](uint32_t pair) {
        const uint32_t product = (pair & 0x00FF00FF) * factor + 0x00800080;
        return (product + (product >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    };
    return scale_pair(pixel) | scale_pair(pixel >> 8) << 8;
}

constexpr uint32_t pixel_over(uint32_t above, uint32_t below)
{
    return above + scale_pixel(below, 255 - (above >> 24));
}

// A share of 0 gives the first, and 255 the second.
constexpr uint32_t mix_pixels(uint32_t first, uint32_t second, uint32_t share)
{
    return scale_pixel(first, 255 - share) + scale_pixel(second, share);
}
