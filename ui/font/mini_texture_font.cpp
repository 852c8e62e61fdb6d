#include "ui/font/mini_texture_font.h"

#include "base/unicode.h"
#include "px/font.h"
#include "px/pixel_target.h"
#include "ui/font/glyph_rasteriser.h"

#include <vector>

namespace
{

constexpr double mini_gamma = 1.8;
constexpr int scratch_size = 128;
constexpr int samples_per_side = 8;
constexpr int glyph_height = 2;
constexpr int glyph_height_2x = 4;
constexpr size_t arena_block_size = 2048;

struct gamma_converters
{
    gamma_table to_linear = make_gamma_table(mini_gamma);
    gamma_table from_linear = make_gamma_table(1 / mini_gamma);
};

const gamma_converters& init_gamma_converters()
{
    static const gamma_converters converters;
    return converters;
}

// Box-filters the top left corner of a picture by the factor, in linear light.
void shrink(px_pixel_buffer source, vector2i source_size, float factor, uint8_t* target, vector2i target_size)
{
    struct cell
    {
        int sum = 0;
        int count = 0;
    };
    std::vector<cell> cells(size_t(target_size.x) * target_size.y);
    const gamma_converters& gamma = init_gamma_converters();
    const auto cell_of = [=](int sample) { return int((sample + 0.5) / samples_per_side * factor); };

    for (int y = 0; y < source_size.y * samples_per_side && cell_of(y) < target_size.y; y++)
    {
        const uint32_t* pixels = source.pixels + y / samples_per_side * source.stride;
        cell* row = cells.data() + cell_of(y) * target_size.x;
        for (int x = 0; x < source_size.x * samples_per_side && cell_of(x) < target_size.x; x++)
        {
            cell& sampled = row[cell_of(x)];
            sampled.sum += gamma.to_linear[uint8_t(pixels[x / samples_per_side])];
            sampled.count++;
        }
    }
    for (const cell& each : cells)
        *target++ = gamma.from_linear[each.count ? each.sum / each.count : 0];
}

void blend(uint32_t& pixel, color ink, unsigned amount)
{
    if (amount == 0)
        return;
    const auto mix = [&](unsigned channel, int shift) {
        return ((amount * channel >> 8) + (uint8_t(pixel >> shift) * (255 - amount) >> 8)) << shift;
    };
    pixel = (pixel & 0xFF000000) | mix(ink.r, 16) | mix(ink.g, 8) | mix(ink.b, 0);
}

} // namespace

// Draws glyph after glyph along one line.
class mini_texture_font::pen
{
public:
    pen(mini_texture_font& font, px_render_context* context, point origin, color ink)
        : font(font), target(context), ink(ink), height(target.scale == 2 ? glyph_height_2x : glyph_height),
          glyphs(height == glyph_height ? font.glyphs : font.glyphs_2x), position(target.to_device(origin))
    {}

    bool before_clip_end() const
    {
        return position.x < target.clip.x2 && position.y < target.clip.y2 && position.y + height > target.clip.y1;
    }

    void draw(char32_t c)
    {
        const mini_glyph& glyph = glyphs.find_or_make(c, [=, this] { return font.create_glyph_data(c, height); });
        if (glyph.pixels && position.x + glyph.width + 1 > target.clip.x1)
            stamp(glyph);
        position.x += glyph.advance * spacing;
    }

    void space_as_at(double scale) { spacing = scale * target.scale * font.line_height() / height; }

private:
    // Each byte of coverage is shared between the two pixels that it lies on.
    void stamp(const mini_glyph& glyph)
    {
        const int left = int(std::floor(position.x));
        const int top = int(std::floor(position.y));
        const double left_share = 1 - (position.x - left);

        for (int y = std::max(top, target.clip.y1); y < std::min(top + height, target.clip.y2); y++)
            for (int column = 0; column < glyph.width; column++)
            {
                const unsigned coverage = glyph.pixels[(y - top) * glyph.width + column];
                const auto first = unsigned(coverage * left_share);
                blend_clipped(left + column, y, first);
                blend_clipped(left + column + 1, y, coverage - first);
            }
    }

    void blend_clipped(int x, int y, unsigned amount)
    {
        if (x >= target.clip.x1 && x < target.clip.x2)
            blend(target.pixel(x, y), ink, amount);
    }

    mini_texture_font& font;
    const pixel_target target;
    const color ink;
    const int height;
    code_point_map<mini_glyph>& glyphs;
    point position;     // in device pixels
    double spacing = 1; // multiplies every advance
};

mini_texture_font::mini_texture_font(px_font_t* font) : font(font), arena(arena_block_size) {}

void mini_texture_font::draw_string(px_render_context* context, double x, double y, color ink, const_substring utf8)
{
    pen line(*this, context, { x, y }, ink);
    for (const char* cursor = utf8.begin(); cursor != utf8.end() && line.before_clip_end();)
        line.draw(next_code_point(&cursor, utf8.end()));
}

void mini_texture_font::draw_code_points(px_render_context* context, point origin, color ink, std::wstring_view text,
                                         double scale)
{
    pen line(*this, context, origin, ink);
    line.space_as_at(scale);
    for (size_t i = 0; i < text.size() && line.before_clip_end(); i++)
        line.draw(char32_t(text[i]));
}

int mini_texture_font::line_height() const
{
    return std::max(1, int(px_font_line_height(font)));
}

mini_glyph mini_texture_font::create_glyph_data(char32_t c, int height)
{
    if (px_is_combining_mark(c))
        return {};

    const std::string text = glyph_text(c);
    const vector2i full{ int(std::ceil(px_measure_string(font, text.c_str()))), line_height() };
    const float factor = float(height) / float(full.y);
    const int width = int(std::ceil(float(full.x) * factor));
    if (c == '\t' || c == '\n' || c == ' ' || width == 0)
        return { nullptr, width, float(full.x) * factor };

    static const unsigned scratch_texture = px_create_texture(scratch_size, scratch_size, false);
    px_render_context* context = px_render_to_texture(scratch_texture, 1);
    context->draw_rect({ 0, 0, double(full.x), double(full.y) }, color{ 0, 0, 0, 255 });
    context->draw_text(font, { 0, 0 }, opaque_white, text.c_str());
    px_pixel_buffer scratch;
    context->get_buffer(&scratch);

    const vector2i drawn{ std::min(full.x, scratch.width), std::min(full.y, scratch.height) };
    uint8_t* pixels = arena.alloc(size_t(width) * height);
    shrink(scratch, drawn, factor, pixels, { width, height });
    px_destroy_render_context(context);
    return { pixels, width, float(drawn.x) * factor };
}
