#include "px/gtk/pango_render_context.h"

#include "px/detail/texture_loader.h"
#include "px/gtk/pango_font.h"

void pango_render_context::draw_text(px_font_t* font, point position, color ink, const char* text)
{
    const point baseline = position + get_translation() + point{ 0, font->ascent };
    PangoLayoutLine* line = font->shape(text);

    cairo_t* pen = brush(ink);
    cairo_save(pen);
    cairo_move_to(pen, baseline.x, baseline.y);
    // cairo puts its cached glyphs on whole pixels, so only their outlines can start between two.
    if (const double device_x = baseline.x * dpi_scale_factor(); device_x == std::floor(device_x))
        pango_cairo_show_layout_line(pen, line);
    else
    {
        if (font->key.flags & px_font_no_antialias)
            cairo_set_antialias(pen, CAIRO_ANTIALIAS_NONE);
        pango_cairo_layout_line_path(pen, line);
        cairo_fill(pen);
    }
    cairo_new_path(pen);
    cairo_restore(pen);
}

px_render_context* px_render_to_texture(unsigned texture, double scale)
{
    cairo_surface_t* surface = g_texture_loader->texture_surface(texture, 0);
    if (!surface)
        return nullptr;
    const vector2i size = g_texture_loader->texture_size(texture);
    return new pango_render_context(g_texture_loader, surface, { 0, 0, size.x / scale, size.y / scale }, scale);
}

void px_destroy_render_context(px_render_context* context)
{
    delete context;
}
