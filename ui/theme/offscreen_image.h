#pragma once

#include "px/render_context.h"

// Transparent pixels to paint into and then read. It has none, and no context, when its size is empty or absurd.
class offscreen_image
{
public:
    // The size is in device pixels.
    offscreen_image(vector2i size, double scale)
    {
        if (size.x <= 0 || size.y <= 0 || size.x > max_side || size.y > max_side)
            return;
        texture_ = px_create_texture(size.x, size.y, true);
        context_ = px_render_to_texture(texture_, scale);
    }

    offscreen_image(const offscreen_image&) = delete;
    offscreen_image& operator=(const offscreen_image&) = delete;

    ~offscreen_image()
    {
        if (context_)
            px_destroy_render_context(context_);
        px_release_texture(texture_);
    }

    px_render_context* context() const { return context_; }
    unsigned texture() const { return texture_; }

    // With all that has been painted so far.
    px_pixel_buffer pixels() const
    {
        px_pixel_buffer buffer;
        if (context_)
            context_->get_buffer(&buffer);
        return buffer;
    }

private:
    static constexpr int max_side = 16384;

    unsigned texture_ = 0;
    px_render_context* context_ = nullptr;
};
