#pragma once

#include "px/detail/c_ptr.h"
#include "px/render_context.h"

#include <cairo.h>

#include <optional>
#include <vector>

class texture_loader;

using cairo_surface_ptr = c_ptr<cairo_surface_t, cairo_surface_destroy>;

// A surface that borrows the pixels. Its coordinates are those of the picture, and it has no more rows than there are.
cairo_surface_ptr surface_over(px_pixel_buffer buffer, cairo_format_t format);

// Paints all but text into an image surface, which it borrows. Most rectangles on whole pixels do without cairo.
class cairo_base_render_context : public px_render_context
{
public:
    cairo_base_render_context(texture_loader* loader, cairo_surface_t* surface, rect clip, double scale);
    ~cairo_base_render_context() override;

    void draw_rect(rect area, const fill_mode& fill) override;
    void draw_line(point from, point to, color ink) override;

    void translate(double dx, double dy) override;
    void restrict_clip_rect(rect area) override;
    void push_state() override;
    void pop_state() override;

    bool get_buffer(px_pixel_buffer* out) override;
    point get_translation() const override { return state.translation; }
    rect get_clip_rect() const override { return state.clip; }
    double dpi_scale_factor() const override { return scale; }

protected:
    // The cairo context, ready to paint with the colour: scaled and clipped, but not translated.
    cairo_t* brush(color ink);

private:
    struct saved_state
    {
        point translation;
        rect clip;
    };

    // The part of a translated rectangle within the clip, in device pixels, if it covers only whole ones.
    std::optional<recti> whole_pixels(rect area) const;
    void fill_with_color(rect area, color ink);
    void fill_with_texture(rect area, const fill_mode& fill);
    bool copy_rows(rect area, cairo_surface_t* image, rect source);
    bool blend_directly(rect area, px_pixel_buffer image, uint8_t alpha);
    void paint_pattern(rect area, cairo_surface_t* image, const cairo_matrix_t& to_image, cairo_extend_t extend,
                       color ink);

    texture_loader* const loader;
    cairo_surface_t* const surface;
    const double scale;
    const c_ptr<cairo_t, cairo_destroy> cairo;
    std::optional<rect> applied_clip; // follows state.clip only when cairo is about to paint

    saved_state state;
    std::vector<saved_state> saved_states;
};
