#include "px/pixels.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>

namespace
{

void fill_row(uint32_t* row, int width, uint32_t value)
{
    // A block of fixed size is copied by a few 16-byte stores.
    std::array<uint32_t, 16> block;
    block.fill(value);
    uint32_t* const end = row + width;
    for (; size_t(end - row) >= block.size(); row += block.size())
        std::memcpy(row, block.data(), sizeof block);
    std::fill(row, end, value);
}

} // namespace

void color_fill(uint32_t* pixels, int stride, int x, int y, uint32_t value, int width, int height)
{
    if (width <= 0)
        return;
    for (ptrdiff_t row = 0; row < height; row++)
        fill_row(pixels + (y + row) * stride + x, width, value);
}

void bitblt(uint32_t* target, int target_stride, int target_x, int target_y, const uint32_t* source, int source_stride,
            int source_x, int source_y, int width, int height)
{
    if (width <= 0)
        return;
    for (ptrdiff_t row = 0; row < height; row++)
        std::copy_n(source + (source_y + row) * source_stride + source_x, width,
                    target + (target_y + row) * target_stride + target_x);
}
