#include "ui/theme/blur.h"

#include "px/pixel_blend.h"
#include "px/pixel_target.h"
#include "px/pixels.h"

#include <vector>

namespace
{

// By how many of a neighbour's two coordinates differ from the pixel's.
constexpr float kernel[] = { 0.39894229f, 0.24197072f, 0.14676267f };
constexpr uint32_t least_blurring_alpha = 127;

// The pixels of a region as they were before anything was written there.
class background
{
public:
    background(const pixel_target& target, recti region)
        : region(region), pixels(size_t(region.width()) * region.height())
    {
        bitblt(pixels.data(), region.width(), 0, 0, &target.pixel(region.x1, region.y1), target.buffer.stride, 0, 0,
               region.width(), region.height());
    }

    uint32_t at(int x, int y) const { return pixels[size_t(y - region.y1) * region.width() + (x - region.x1)]; }

    uint32_t blurred_at(int x, int y) const
    {
        float sums[3] = {}, weights = 0;
        for (int dy : { -1, 0, 1 })
            for (int dx : { -1, 0, 1 })
                if (region.contains({ x + dx, y + dy }))
                {
                    const float weight = kernel[std::abs(dx) + std::abs(dy)];
                    weights += weight;
                    for (int channel = 0; channel < 3; channel++)
                        sums[channel] += weight * float(at(x + dx, y + dy) >> channel * 8 & 0xFF);
                }
        uint32_t blurred = at(x, y) & 0xFF000000;
        for (int channel = 0; channel < 3; channel++)
            blurred |= uint32_t(std::lround(sums[channel] / weights)) << channel * 8;
        return blurred;
    }

private:
    const recti region;
    std::vector<uint32_t> pixels;
};

} // namespace

void composite_over_blur(px_render_context* context, rect area, px_pixel_buffer image)
{
    const pixel_target target(context);
    const auto device = [&](double points) { return truncate_to<int>(std::trunc(points) * target.scale); };
    const vector2i origin{ device(target.translation.x), device(target.translation.y) };
    const recti wanted{ device(target.translation.x + area.x1), device(target.translation.y + area.y1),
                        device(target.translation.x + area.x2), device(target.translation.y + area.y2) };
    const recti visible = intersect(wanted, target.clip);
    if (visible.empty())
        return;
    const recti region = intersect(visible, { origin.x, origin.y, origin.x + image.width, origin.y + image.height });
    if (region.empty())
        return;

    const background behind(target, region);
    for (int y = region.y1; y < region.y2; y++)
        for (int x = region.x1; x < region.x2; x++)
        {
            const uint32_t above = image.pixels[ptrdiff_t(y - origin.y) * image.stride + (x - origin.x)];
            if (above != 0)
                target.pixel(x, y) =
                    pixel_over(above, above >> 24 >= least_blurring_alpha ? behind.blurred_at(x, y) : behind.at(x, y));
        }
}
