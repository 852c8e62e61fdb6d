#include "ui/widgets/fade.h"

#include "px/pixel_blend.h"
#include "px/pixel_target.h"
#include "px/pixels.h"
#include "ui/theme/easing.h"

#include <vector>

namespace
{

constexpr int max_gradient_width = 32;
constexpr double fade_width = 8;
constexpr double least_unfaded_width = 5;

recti in_device_pixels(rect strip, double scale)
{
    const auto device = [scale](double points) { return truncate_to<int>(points * scale); };
    return { device(strip.x1), device(strip.y1), device(strip.x2), device(strip.y2) };
}

// The premultiplied pixel of a ramp; a share of 1 gives `from`.
uint32_t ramp_pixel(color from, color to, float share)
{
    const auto mix = [share](uint8_t a, uint8_t b) -> uint32_t { return truncate_to<uint8_t>(b + (a - b) * share); };
    const uint32_t alpha = mix(from.a, to.a);
    return alpha << 24 | mix(from.r, to.r) * alpha / 255 << 16 | mix(from.g, to.g) * alpha / 255 << 8 |
           mix(from.b, to.b) * alpha / 255;
}

} // namespace

void blend_horizontal_gradient(px_render_context* context, rect strip, color from, color to, int width)
{
    const pixel_target target(context);
    const recti whole = in_device_pixels(strip, target.scale);
    const recti visible = intersect(whole, target.clip);
    if (width <= 0 || width > max_gradient_width || visible.empty())
        return;

    std::vector<uint32_t> ramp(size_t(target.scale) * width);
    for (size_t i = 0; i < ramp.size(); i++)
        ramp[i] = ramp_pixel(from, to, smoothstep(1 - float(i) / float(ramp.size())));
    const int64_t end = std::min<int64_t>(visible.x2, whole.x1 + std::ssize(ramp));
    for (int y = visible.y1; y < visible.y2; y++)
        for (int x = visible.x1; x < end; x++)
            target.pixel(x, y) = pixel_over(ramp[x - whole.x1], target.pixel(x, y));
}

rect fade_strip(const px_render_context* context, point size)
{
    const point origin = context->get_translation();
    return { std::ceil(origin.x + std::max(size.x - fade_width, least_unfaded_width)), std::ceil(origin.y),
             std::ceil(origin.x + size.x), std::ceil(origin.y + size.y) };
}

void draw_fading(px_render_context* context, rect strip, const std::function<void()>& paint)
{
    const pixel_target before(context);
    const recti whole = in_device_pixels(strip, before.scale);
    const recti visible = intersect(whole, before.clip);
    if (visible.empty())
        return paint();

    const int columns = visible.width();
    std::vector<uint32_t> behind(size_t(columns) * visible.height());
    bitblt(behind.data(), columns, 0, 0, &before.pixel(visible.x1, visible.y1), before.buffer.stride, 0, 0, columns,
           visible.height());
    paint();

    // Asking for the pixels again has the context finish what it was painting.
    const pixel_target after(context);
    for (int x = visible.x1; x < visible.x2; x++)
    {
        const float way = float(x - whole.x1) / float(whole.width());
        const auto cover = uint32_t(fade_start_alpha + (255 - fade_start_alpha) * smoothstep(way));
        for (int y = visible.y1; y < visible.y2; y++)
        {
            const uint32_t old = behind[size_t(y - visible.y1) * columns + (x - visible.x1)];
            after.pixel(x, y) = mix_pixels(after.pixel(x, y), old, cover);
        }
    }
}
