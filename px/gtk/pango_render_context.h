#pragma once

#include "px/detail/cairo_base_render_context.h"

// The complete render context: cairo for the shapes, Pango for the text.
class pango_render_context final : public cairo_base_render_context
{
public:
    using cairo_base_render_context::cairo_base_render_context;

    void draw_text(px_font_t* font, point position, color ink, const char* text) override;
};
