#include "px/gtk/pango_font.h"

#include "base/unicode.h"

#include <gdk/gdk.h>

#include <algorithm>
#include <cmath>
#include <map>

namespace
{

constexpr float default_size = 11;
constexpr float max_size = 4096; // well within what the rasteriser can scale
constexpr float max_rounded_size = 16;

// Never destroyed, since static objects may still hold fonts when the program ends.
auto& g_fonts = *new std::map<font_key, px_font_t>;

using font_options_ptr = c_ptr<cairo_font_options_t, cairo_font_options_destroy>;

// Themes and settings name the two standard faces so; here they stand for the desktop's own choice.
const char* family_of(const std::string& name)
{
    const std::string_view first = std::string_view(name).substr(0, name.find(','));
    if (first == "Lucida Grande")
        return "Sans";
    return first == "Menlo" ? "Monospace" : name.c_str();
}

font_options_ptr desktop_font_options()
{
    GdkScreen* screen = gdk_screen_get_default();
    const cairo_font_options_t* options = screen ? gdk_screen_get_font_options(screen) : nullptr;
    return font_options_ptr(options ? cairo_font_options_copy(options) : cairo_font_options_create());
}

font_options_ptr font_options_for(uint32_t flags)
{
    font_options_ptr options = desktop_font_options();
    cairo_font_options_set_hint_metrics(options.get(), CAIRO_HINT_METRICS_OFF);
    if (flags & px_font_no_antialias)
    {
        cairo_font_options_set_antialias(options.get(), CAIRO_ANTIALIAS_NONE);
        cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_FULL);
        return options;
    }
    if (flags & px_font_gray_antialias)
        cairo_font_options_set_antialias(options.get(), CAIRO_ANTIALIAS_GRAY);
    // Stronger hinting changes the widths of glyphs, which then no longer fit their unhinted advances.
    if (cairo_font_options_get_hint_style(options.get()) != CAIRO_HINT_STYLE_NONE)
        cairo_font_options_set_hint_style(options.get(), CAIRO_HINT_STYLE_SLIGHT);
    return options;
}

c_ptr<PangoContext, g_object_unref> make_context(const font_key& key)
{
    const c_ptr<PangoFontDescription, pango_font_description_free> face(pango_font_description_new());
    pango_font_description_set_family(face.get(), family_of(key.name));
    pango_font_description_set_absolute_size(face.get(), key.size * PANGO_SCALE);
    pango_font_description_set_weight(face.get(), key.flags & px_font_bold ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
    pango_font_description_set_style(face.get(), key.flags & px_font_italic ? PANGO_STYLE_ITALIC : PANGO_STYLE_NORMAL);

    c_ptr<PangoContext, g_object_unref> context(pango_font_map_create_context(pango_cairo_font_map_get_default()));
    pango_context_set_font_description(context.get(), face.get());
    pango_context_set_round_glyph_positions(context.get(), false);
    pango_cairo_context_set_font_options(context.get(), font_options_for(key.flags).get());
    return context;
}

float to_points(int pango_units)
{
    return float(pango_units) / PANGO_SCALE;
}

} // namespace

px_font_t::px_font_t(font_key requested) : key(std::move(requested))
{
    const auto context = make_context(key);
    layout.reset(pango_layout_new(context.get()));
    pango_layout_set_single_paragraph_mode(layout.get(), true);

    const c_ptr<PangoFont, g_object_unref> font(
        pango_context_load_font(context.get(), pango_context_get_font_description(context.get())));
    const c_ptr<PangoFontMetrics, pango_font_metrics_unref> metrics(pango_font_get_metrics(font.get(), nullptr));
    const int above = pango_font_metrics_get_ascent(metrics.get());
    const int below = pango_font_metrics_get_descent(metrics.get());
    const int leading = std::max(0, pango_font_metrics_get_height(metrics.get()) - above - below);
    ascent = std::ceil(to_points(above));
    line_height = ascent + std::ceil(to_points(below)) + to_points(leading);
}

PangoLayoutLine* px_font_t::shape(const char* text)
{
    // Pango refuses invalid UTF-8, and would draw a symbol for each line end.
    std::string line = replace_invalid_utf8(text);
    std::erase_if(line, [](char c) { return c == '\n' || c == '\r'; });
    // Setting the same text again would throw away the work on it, and glyphs are drawn several times in a row.
    if (line != pango_layout_get_text(layout.get()))
        pango_layout_set_text(layout.get(), line.data(), int(line.size()));
    return pango_layout_get_line_readonly(layout.get(), 0);
}

px_font_t* px_create_font(const char* name, float size, uint32_t flags)
{
    const font_key key{ name, size > 0 ? std::min(size, max_size) : default_size, flags };
    px_font_t& font = g_fonts.try_emplace(key, key).first->second;
    font.ref_count++;
    return &font;
}

void px_inc_ref_font(px_font_t* font)
{
    font->ref_count++;
}

void px_destroy_font(px_font_t* font)
{
    if (--font->ref_count == 0)
        g_fonts.erase(g_fonts.find(font->key));
}

bool px_font_exists(const char*)
{
    return true;
}

float px_measure_string(px_font_t* font, const char* text)
{
    PangoRectangle extents;
    pango_layout_line_get_extents(font->shape(text), nullptr, &extents);
    const float width = to_points(extents.width);

    if (font->key.flags & px_font_no_antialias)
        return width - std::floor(width) >= 0.25f ? std::ceil(width) : std::floor(width);
    if (font->key.size <= max_rounded_size && !(font->key.flags & px_font_no_round))
        return std::round(width);
    return width;
}

float px_font_line_height(px_font_t* font)
{
    return font->line_height;
}

uint32_t px_font_attributes(px_font_t* font)
{
    return font->key.flags;
}

bool px_is_combining_mark(char32_t c)
{
    const GUnicodeType type = g_unichar_type(c);
    return type == G_UNICODE_NON_SPACING_MARK || type == G_UNICODE_ENCLOSING_MARK;
}
