#include "ui/font/texture_font.h"

#include "base/unicode.h"
#include "px/font.h"
#include "px/pixel_target.h"

// Draws glyph after glyph along one line.
class texture_font::pen
{
public:
    pen(texture_font& font, px_render_context* context, point origin, color ink)
        : font(font), target(context), ink(font.gamma.linearise(ink)), scale_2x(target.scale == 2),
          position(target.to_device(origin)), reach(2.0 * font.line_height * target.scale)
    {}

    // Whether anything from here to the end of the line can show.
    bool before_clip_end() const
    {
        return position.x - reach < target.clip.x2 && position.y < target.clip.y2 &&
               position.y + reach > target.clip.y1;
    }

    void draw(char32_t c, bool show_spaces)
    {
        glyph_data& glyph = font.glyph(c, scale_2x);
        const double next_x = position.x + glyph.advance * target.scale;
        if ((c != ' ' || show_spaces) && next_x + reach > target.clip.x1)
            stamp(c, glyph);
        position.x = next_x;
    }

private:
    void stamp(char32_t c, glyph_data& glyph)
    {
        const double column = std::floor(position.x);
        const int phase = std::min(int((position.x - column) * glyph_data::phases), glyph_data::phases - 1);
        std::optional<glyph_bitmap>& bitmap = glyph.bitmaps[phase];
        if (!bitmap)
            bitmap = font.rasteriser.render(c, scale_2x ? 2 : 1, double(phase) / glyph_data::phases);

        const int x = int(column) + bitmap->left;
        const int y = int(std::floor(position.y)) + bitmap->top;
        const recti shown = intersect({ x, y, x + bitmap->width, y + bitmap->height }, target.clip);
        if (!shown.empty())
            alpha3_bitblit(&target.pixel(shown.x1, shown.y1), target.buffer.stride, 0, 0, bitmap->pixels, bitmap->width,
                           shown.x1 - x, shown.y1 - y, shown.width(), shown.height(), ink, font.gamma);
    }

    texture_font& font;
    const pixel_target target;
    const color ink;
    const bool scale_2x;
    point position;     // in device pixels, as doubles: a long line outruns an int
    const double reach; // no ink lies farther from its cell
};

texture_font::texture_font(px_font_t* font)
    : font(font), line_height(int(std::ceil(px_font_line_height(font)))), gamma(init_gamma_tables()),
      rasteriser(font, line_height, gamma)
{}

float texture_font::measure_string(const_substring utf8)
{
    float width = 0;
    for (const char* cursor = utf8.begin(); cursor != utf8.end();)
        width += measure_glyph(next_code_point(&cursor, utf8.end()));
    return width;
}

void texture_font::draw_string(px_render_context* context, double x, double y, color ink, const_substring utf8,
                               bool show_spaces)
{
    pen line(*this, context, { x, y }, ink);
    for (const char* cursor = utf8.begin(); cursor != utf8.end() && line.before_clip_end();)
        line.draw(next_code_point(&cursor, utf8.end()), show_spaces);
}

void texture_font::draw_code_points(px_render_context* context, point origin, color ink, std::wstring_view text,
                                    bool show_spaces)
{
    pen line(*this, context, origin, ink);
    for (size_t i = 0; i < text.size() && line.before_clip_end(); i++)
        line.draw(char32_t(text[i]), show_spaces);
}

float texture_font::draw_glyph(px_render_context* context, double x, double y, color ink, char32_t c)
{
    const wchar_t text = wchar_t(c);
    draw_code_points(context, { x, y }, ink, { &text, 1 }, true);
    return measure_glyph(c);
}

glyph_data texture_font::create_glyph_data(char32_t c) const
{
    return { .advance = rasteriser.advance(c) };
}
