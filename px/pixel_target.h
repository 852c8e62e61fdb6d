#pragma once

#include "base/numeric.h"
#include "px/render_context.h"

// A render context's pixels with its present translation, clip and scale, for painters that write pixels themselves.
struct pixel_target
{
    explicit pixel_target(px_render_context* context)
        : scale(context->dpi_scale_factor()), translation(context->get_translation())
    {
        if (!context->get_buffer(&buffer))
            return;
        const rect points = context->get_clip_rect();
        clip = intersect(
            { truncate_to<int>(std::floor(points.x1 * scale)), truncate_to<int>(std::floor(points.y1 * scale)),
              truncate_to<int>(std::ceil(points.x2 * scale)), truncate_to<int>(std::ceil(points.y2 * scale)) },
            recti{ 0, buffer.top, buffer.width, buffer.top + buffer.height });
    }

    point to_device(point p) const { return { (translation.x + p.x) * scale, (translation.y + p.y) * scale }; }

    // The caller keeps within the clip.
    uint32_t& pixel(int x, int y) const { return *buffer.at(x, y); }

    px_pixel_buffer buffer;
    recti clip; // in device pixels; empty when the context has no buffer
    double scale;
    point translation;
};
