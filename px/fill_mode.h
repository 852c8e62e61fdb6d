#pragma once

#include "px/color.h"
#include "px/texture.h"

// What a render context fills a rectangle with: a colour, or a texture multiplied by a colour.
struct fill_mode
{
    enum class repeat_type : uint32_t
    {
        stretch, // the source rectangle covers the destination
        tile,
    };

    fill_mode(::color solid) : color(solid) {}
    // These take the whole texture, at the size that it has now.
    fill_mode(::color tint, unsigned texture, repeat_type repeat) : color(tint), texture(texture), repeat(repeat)
    {
        const vector2i size = px_texture_size(texture);
        source = { 0, 0, double(size.x), double(size.y) };
    }
    fill_mode(unsigned texture, repeat_type repeat) : fill_mode(opaque_white, texture, repeat) {}

    ::color color;
    unsigned texture = 0; // 0 for none
    rect source;          // in the texture's pixels
    repeat_type repeat = repeat_type::stretch;
};
