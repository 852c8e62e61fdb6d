#include "px/detail/blend_rows.h"

#include "px/pixel_blend.h"

#include <cstring>
#include <span>
#include <vector>

namespace
{

using pixel_row = std::span<const uint32_t>;

pixel_row row_of(px_pixel_buffer image, int y)
{
    return { image.at(0, y), size_t(image.width) };
}

bool is_one_color(pixel_row row)
{
    return std::equal(row.begin() + 1, row.end(), row.begin());
}

bool repeats_row_above(px_pixel_buffer image, int y)
{
    const pixel_row row = row_of(image, y);
    return std::equal(row.begin(), row.end(), row_of(image, y - 1).begin());
}

// The pixels from `first` on of the row at that width. Beyond its outermost centres a row keeps its colour.
void stretch_row(pixel_row row, int width, int first, uint8_t alpha, std::span<uint32_t> out)
{
    if (is_one_color(row))
        return std::fill(out.begin(), out.end(), scale_pixel(row[0], alpha));

    if (std::ssize(row) == width)
    {
        std::ranges::transform(row.subspan(first, out.size()), out.begin(),
                               [alpha](uint32_t pixel) { return scale_pixel(pixel, alpha); });
        return;
    }

    constexpr int fraction_bits = 24;
    const int64_t last = std::ssize(row) - 1;
    const int64_t step = (std::ssize(row) << fraction_bits) / width;
    int64_t position = step * first + (step - (1 << fraction_bits)) / 2;
    for (uint32_t& pixel : out)
    {
        const int64_t at = std::clamp<int64_t>(position, 0, last << fraction_bits);
        const uint32_t left = row[at >> fraction_bits], right = row[std::min((at >> fraction_bits) + 1, last)];
        const uint32_t share = at >> (fraction_bits - 8) & 0xFF;
        pixel = scale_pixel(left == right || share == 0 ? left : mix_pixels(left, right, share), alpha);
        position += step;
    }
}

// As pixel_over, for four pixels at a time.
void blend_row(pixel_row above, uint32_t* below)
{
    using pixels [[gnu::vector_size(16)]] = uint32_t;
    using channels [[gnu::vector_size(16)]] = uint16_t;

    size_t x = 0;
    for (; x + 4 <= above.size(); x += 4)
    {
        pixels front, back;
        std::memcpy(&front, &above[x], sizeof front);
        std::memcpy(&back, below + x, sizeof back);
        const pixels rest = ~front >> 24;
        const auto scale_pair = [factor = channels(rest | rest << 16)](pixels pair) {
            const channels product = channels(pair & 0x00FF00FF) * factor + 0x80;
            return pixels((product + (product >> 8)) >> 8);
        };
        back = front + (scale_pair(back) | scale_pair(back >> 8) << 8);
        std::memcpy(below + x, &back, sizeof back);
    }
    for (; x < above.size(); x++)
        below[x] = pixel_over(above[x], below[x]);
}

} // namespace

bool blend_rows(px_pixel_buffer target, recti area, recti visible, px_pixel_buffer image, uint8_t alpha)
{
    const bool keeps_height = image.height == area.height();
    for (int y = 1; y < image.height && !keeps_height; y++)
        if (!repeats_row_above(image, y))
            return false;
    for (int y = 0; y < image.height && image.width > area.width(); y++)
        if (!is_one_color(row_of(image, y)))
            return false;

    std::vector<uint32_t> line(visible.width());
    bool opaque = false, clear = false;
    for (int y = visible.y1; y < visible.y2; y++)
    {
        if (y == visible.y1 || (keeps_height && !repeats_row_above(image, y - area.y1)))
        {
            stretch_row(row_of(image, keeps_height ? y - area.y1 : 0), area.width(), visible.x1 - area.x1, alpha, line);
            opaque = std::ranges::all_of(line, [](uint32_t pixel) { return pixel >> 24 == 255; });
            clear = std::ranges::all_of(line, [](uint32_t pixel) { return pixel == 0; });
        }
        uint32_t* const below = target.at(visible.x1, y);
        if (opaque)
            std::copy(line.begin(), line.end(), below);
        else if (!clear)
            blend_row(line, below);
    }
    return true;
}
