// Blocks of 32-bit pixels. Strides count pixels; the caller keeps the block within the buffers. A width or height of 0
// or less does nothing.
#pragma once

#include <cstdint>

void color_fill(uint32_t* pixels, int stride, int x, int y, uint32_t value, int width, int height);

void bitblt(uint32_t* target, int target_stride, int target_x, int target_y, const uint32_t* source, int source_stride,
            int source_x, int source_y, int width, int height);
