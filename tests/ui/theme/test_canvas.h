#pragma once

#include "px/pixel_target.h"
#include "tests/support/main_loop.h"
#include "ui/control/control.h"
#include "ui/control/draw_controls.h"
#include "ui/theme/offscreen_image.h"

constexpr color black{ 0, 0, 0, 255 }, white{ 255, 255, 255, 255 }, red{ 255, 0, 0, 255 }, blue{ 0, 0, 255, 255 };

// Pixels to paint controls into, without a window.
class test_canvas
{
public:
    // The size is in points.
    test_canvas(vector2i size, color background, int scale = 1)
        : image((start_main_loop(), vector2i{ size.x * scale, size.y * scale }), scale)
    {
        image.context()->draw_rect({ 0, 0, double(size.x), double(size.y) }, background);
    }

    px_render_context* context() const { return image.context(); }
    unsigned texture() const { return image.texture(); }

    // At its bounds, and cut by them.
    void draw(control* c) const
    {
        c->update_layout();
        context()->push_state();
        context()->restrict_clip_rect(c->bounds());
        context()->translate(c->bounds().x1, c->bounds().y1);
        draw_controls(context(), c, c->local_bounds());
        context()->pop_state();
    }

    // In device pixels, and opaque, as a window shows it.
    color at(int x, int y) const
    {
        const uint32_t pixel = pixel_target(context()).pixel(x, y);
        return { uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel), 255 };
    }

    // The most red of the pixels in an area.
    int brightest(recti area) const
    {
        int most = 0;
        for (int y = area.y1; y < area.y2; y++)
            for (int x = area.x1; x < area.x2; x++)
                most = std::max<int>(most, at(x, y).r);
        return most;
    }

private:
    offscreen_image image;
};
