#include "px/gtk/pango_render_context.h"

#include "px/detail/texture_loader.h"
#include "px/gtk/pango_font.h"

namespace
{

// From the current point. cairo cuts off what hinting has added to the height of glyphs, such as the dots of an umlaut,
// when some that it draws together overlap.
void show_each_glyph(cairo_t* pen, PangoLayoutLine* line)
{
    int x = 0;
    for (const GSList* link = line->runs; link; link = link->next)
    {
        const auto* run = static_cast<const PangoLayoutRun*>(link->data);
        for (int i = 0; i < run->glyphs->num_glyphs; i++)
        {
            PangoGlyphInfo glyph = run->glyphs->glyphs[i];
            glyph.geometry.x_offset += x;
            x += glyph.geometry.width;
            PangoGlyphString alone{ 1, &glyph, nullptr, 0 };
            pango_cairo_show_glyph_string(pen, run->item->analysis.font, &alone);
        }
    }
}

} // namespace

void pango_render_context::draw_text(px_font_t* font, point position, color ink, const char* text)
{
    const point baseline = position + get_translation() + point{ 0, font->ascent };
    PangoLayoutLine* line = font->shape(text);

    cairo_t* pen = brush(ink);
    cairo_save(pen);
    cairo_move_to(pen, baseline.x, baseline.y);
    // cairo puts its cached glyphs on whole pixels, so only their outlines can start between two.
    if (const double device_x = baseline.x * dpi_scale_factor(); device_x == std::floor(device_x))
        show_each_glyph(pen, line);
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
