#pragma once

#include "ui/font/code_point_map.h"
#include "ui/font/glyph_rasteriser.h"

struct pixel_target;

struct glyph_data
{
    static constexpr int phases = 6; // positions within a device pixel

    std::optional<glyph_bitmap> bitmaps[phases]; // each made when it is first drawn; most text needs only the first
    float advance = 0;                           // in points
};

// Draws text by blending cached images of its glyphs straight into a render context's pixels. Main thread only.
class texture_font
{
public:
    // The caller keeps the platform font alive.
    explicit texture_font(px_font_t* font);

    // In points.
    float measure_glyph(char32_t c) { return glyph(c, false).advance; }
    float measure_string(const_substring utf8);

    // (x, y) is the top left corner, and the colour's alpha has no effect. A space that is shown is a dot.
    void draw_string(px_render_context* context, double x, double y, color ink, const_substring utf8, bool show_spaces);
    void draw_code_points(px_render_context* context, point origin, color ink, std::wstring_view text,
                          bool show_spaces);

    // Draws one character, and a space as a dot. Answers its advance.
    float draw_glyph(px_render_context* context, double x, double y, color ink, char32_t c);

    px_font_t* const font;
    const int line_height;

private:
    class pen;

    glyph_data& glyph(char32_t c, bool scale_2x)
    {
        return (scale_2x ? glyphs_2x : glyphs).find_or_make(c, [=, this] { return create_glyph_data(c); });
    }

    glyph_data create_glyph_data(char32_t c) const;

    const gamma_ramp gamma;
    glyph_rasteriser rasteriser;
    code_point_map<glyph_data> glyphs;
    code_point_map<glyph_data> glyphs_2x;
};
