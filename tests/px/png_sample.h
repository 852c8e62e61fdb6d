#pragma once

#include <png.h>

#include <string>
#include <vector>

// A PNG file for a test. The samples are bytes as the format has them, row by row, and are repeated to fill the image.
struct png_sample
{
    std::string encode() const;

    int color_type = PNG_COLOR_TYPE_RGBA;
    std::vector<png_byte> samples;
    unsigned width = 1, height = 1;
    int bit_depth = 8;
    int interlace = PNG_INTERLACE_NONE;
};
