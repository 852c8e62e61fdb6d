#pragma once

#include "px/fill_mode.h"

#include <cstdint>

struct px_font_t;

// Device pixels, 0xAARRGGBB and premultiplied.
struct px_pixel_buffer
{
    uint32_t* pixels = nullptr;
    int width = 0;
    int height = 0;
    int stride = 0; // in pixels
    int top = 0;    // the row of the picture that comes first, where only some are there

    // The pixel at these coordinates of the picture.
    uint32_t* at(int x, int y) const { return pixels + ptrdiff_t(y - top) * stride + x; }
};

// Paints into a window or a texture. Coordinates are points, moved by the translation and cut by the clip.
class px_render_context
{
public:
    virtual ~px_render_context() = default;

    virtual void draw_rect(rect area, const fill_mode& fill) = 0;
    // Draws a line that is one point wide.
    virtual void draw_line(point from, point to, color ink) = 0;
    // One line of UTF-8 text, whose top left corner is at the position.
    virtual void draw_text(px_font_t* font, point position, color ink, const char* text) = 0;

    virtual void translate(double dx, double dy) = 0;
    virtual void restrict_clip_rect(rect area) = 0;
    // Save and restore the translation and the clip. A pop too many does nothing.
    virtual void push_state() = 0;
    virtual void pop_state() = 0;

    // The pixels, for painters that write them directly and apply translation, clip and scale themselves.
    virtual bool get_buffer(px_pixel_buffer* out) = 0;
    virtual point get_translation() const = 0;
    // In points that are not translated, and never beyond the buffer.
    virtual rect get_clip_rect() const = 0;
    // Device pixels per point.
    virtual double dpi_scale_factor() const = 0;
};

// A context that paints into the texture's own pixels. Null when the texture has none.
px_render_context* px_render_to_texture(unsigned texture, double scale);
void px_destroy_render_context(px_render_context* context);
