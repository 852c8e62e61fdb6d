#pragma once

#include "base/memory_arena.h"
#include "px/render_context.h"
#include "ui/font/code_point_map.h"

struct mini_glyph
{
    const uint8_t* pixels = nullptr; // rows of coverage; null for white space
    int width = 0;
    float advance = 0; // in device pixels
};

// Draws a line of text two points high, for an overview of a document. Main thread only.
class mini_texture_font
{
public:
    // The caller keeps the platform font alive.
    explicit mini_texture_font(px_font_t* font);

    // (x, y) is the top left corner, and the colour's alpha has no effect.
    void draw_string(px_render_context* context, double x, double y, color ink, const_substring utf8);
    // The same, but the characters are as far apart as those of full-size text that is reduced to that scale. The scale
    // is smaller than that of the glyphs where rows are further apart than the font's own height.
    void draw_code_points(px_render_context* context, point origin, color ink, std::wstring_view text, double scale);

    // The glyph at the font's own size, filtered down to 2 or 4 device pixels.
    mini_glyph create_glyph_data(char32_t c, int height);

private:
    class pen;

    int line_height() const;

    px_font_t* const font;
    code_point_map<mini_glyph> glyphs;
    code_point_map<mini_glyph> glyphs_2x;
    memory_arena arena;
};
