#include "px/gtk/pango_render_context.h"

#include "px/detail/texture_loader.h"
#include "px/gtk/pango_font.h"

#include <span>
#include <vector>

namespace
{

using scaled_font_ptr = c_ptr<cairo_scaled_font_t, cairo_scaled_font_destroy>;

// The same font, but knowing what hinting adds to the height of its glyphs, such as the dots of an umlaut. cairo would
// cut that off wherever they overlap, or reach beyond what is being painted.
scaled_font_ptr font_of_whole_glyphs(cairo_t* pen, PangoFont* font)
{
    cairo_scaled_font_t* const scaled = pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font));
    const c_ptr<cairo_font_options_t, cairo_font_options_destroy> options{ cairo_font_options_create() };
    cairo_scaled_font_get_font_options(scaled, options.get());
    cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_ON);
    cairo_matrix_t size, scale;
    cairo_scaled_font_get_font_matrix(scaled, &size);
    cairo_get_matrix(pen, &scale);
    return scaled_font_ptr(
        cairo_scaled_font_create(cairo_scaled_font_get_font_face(scaled), &size, &scale, options.get()));
}

void show_run(cairo_t* pen, const PangoLayoutRun& run, point baseline)
{
    std::vector<cairo_glyph_t> glyphs;
    int x = 0;
    for (const PangoGlyphInfo& glyph : std::span(run.glyphs->glyphs, size_t(run.glyphs->num_glyphs)))
    {
        if (glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG) // a box with its number
        {
            cairo_move_to(pen, baseline.x, baseline.y);
            return pango_cairo_show_glyph_string(pen, run.item->analysis.font, run.glyphs);
        }
        const auto& [width, x_offset, y_offset] = glyph.geometry;
        if (glyph.glyph != PANGO_GLYPH_EMPTY)
            glyphs.push_back({ glyph.glyph, baseline.x + pango_units_to_double(x + x_offset),
                               baseline.y + pango_units_to_double(y_offset) });
        x += width;
    }
    cairo_set_scaled_font(pen, font_of_whole_glyphs(pen, run.item->analysis.font).get());
    cairo_show_glyphs(pen, glyphs.data(), int(glyphs.size()));
}

void show_line(cairo_t* pen, PangoLayoutLine* line, point baseline)
{
    for (const GSList* link = line->runs; link; link = link->next)
    {
        const auto& run = *static_cast<const PangoLayoutRun*>(link->data);
        show_run(pen, run, baseline);
        baseline.x += pango_units_to_double(pango_glyph_string_get_width(run.glyphs));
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
        show_line(pen, line, baseline);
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
