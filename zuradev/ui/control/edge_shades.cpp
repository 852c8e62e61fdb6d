#include "zuradev/ui/control/edge_shades.h"

#include "px/pixel_blend.h"
#include "px/pixel_target.h"

#include <vector>

namespace
{

constexpr double max_gradient_width = 32;

// Falls from 1 at the first of so many steps towards 0.
double eased_share(int step, int steps)
{
    const double t = 1 - double(step) / steps;
    return t * t * (3 - 2 * t);
}

uint32_t premultiplied(color c)
{
    return scale_pixel(0xFF000000 | c.r << 16 | c.g << 8 | c.b, c.a);
}

color blend(color a, color b, double share_of_a)
{
    const auto channel = [&](uint8_t color::*c) { return uint8_t(b.*c + (a.*c - b.*c) * share_of_a); };
    return { channel(&color::r), channel(&color::g), channel(&color::b), channel(&color::a) };
}

recti device_rect(const pixel_target& target, rect area)
{
    const point from = target.to_device({ area.x1, area.y1 }), to = target.to_device({ area.x2, area.y2 });
    return { truncate_to<int>(from.x), truncate_to<int>(from.y), truncate_to<int>(to.x), truncate_to<int>(to.y) };
}

// The function gives the pixel for a place that counts from the corner of the strip, wherever the clip cuts that.
template <class Shade>
void blend_strip(const pixel_target& target, recti strip, Shade shade)
{
    const recti shown = intersect(strip, target.clip);
    for (int y = shown.y1; y < shown.y2; y++)
        for (int x = shown.x1; x < shown.x2; x++)
            target.pixel(x, y) = pixel_over(shade(x - strip.x1, y - strip.y1), target.pixel(x, y));
}

std::vector<uint32_t> gradient(color from, color to, int steps)
{
    std::vector<uint32_t> pixels;
    for (int i = 0; i < steps; i++)
        pixels.push_back(premultiplied(blend(from, to, eased_share(i, steps))));
    return pixels;
}

} // namespace

void blend_horizontal_gradient(px_render_context* context, rect strip, color left, color right)
{
    if (strip.width() > max_gradient_width)
        return;
    const pixel_target target(context);
    const recti pixels = device_rect(target, strip);
    const std::vector<uint32_t> columns = gradient(left, right, pixels.width());
    blend_strip(target, pixels, [&](int x, int) { return columns[x]; });
}

void blend_top_fade(px_render_context* context, rect strip, color background)
{
    const pixel_target target(context);
    const recti pixels = device_rect(target, strip);
    const auto [r, g, b, alpha] = background;
    const std::vector<uint32_t> rows = gradient({ r, g, b, 255 }, { r, g, b, 0 }, pixels.height());
    blend_strip(target, pixels, [&](int, int y) { return rows[y]; });
}
