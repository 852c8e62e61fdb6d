#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Pixels as cairo has them: alpha in the highest byte of a word, then red, green and blue, premultiplied.
struct image_buffer
{
    // Zeroed pixels, in rows that are a multiple of row_alignment bytes long.
    static image_buffer blank(uint32_t width, uint32_t height, bool has_alpha, uint32_t row_alignment = 4);

    uint32_t* row(uint32_t y) { return pixels.data() + size_t(y) * (stride / 4); }
    const uint32_t* row(uint32_t y) const { return pixels.data() + size_t(y) * (stride / 4); }

    uint32_t width = 0, height = 0;
    uint32_t stride = 0; // bytes from one row to the next
    bool has_alpha = false;
    std::vector<uint32_t> pixels;
};

// A small file can claim a huge image, so there are limits.
constexpr uint32_t max_image_side = 8192;
constexpr uint64_t max_image_pixels = 2048 * 2048;

// Decodes a PNG image in RGB, RGBA or grey with alpha; only RGBA counts as having alpha. A failure is logged, unless
// there was no data at all, and leaves out empty. Any thread.
[[nodiscard]] bool decode_image(const void* data, size_t size, image_buffer* out);
