#include "ui/font/glyph_rasteriser.h"

#include "base/unicode.h"
#include "px/font.h"
#include "px/main_queue.h"
#include "px/pixels.h"

#include <bit>

namespace
{

constexpr int context_lifetime_ms = 100;
constexpr size_t arena_block_size = 4096;
constexpr int spare_pixels = 4;      // right of and below a glyph's cell
constexpr int max_glyph_size = 4096; // in device pixels; a larger glyph is cut
constexpr float box_extra_width = 3;
constexpr double box_inset = 1;
constexpr int space_dot_size = 2;

constexpr uint32_t black_pixel = 0xFF000000;
constexpr uint32_t white_pixel = 0xFFFFFFFF;
constexpr uint32_t space_dot_pixel = 0xFF595959;

constexpr const char* control_names[] = {
    "NUL", "SOH", "STX", "ETX", "EOT", "ENQ", "ACK", "BEL", "BS",  "TAB", "LF",  "VT",  "FF", "CR", "SO", "SI",
    "DLE", "DC1", "DC2", "DC3", "DC4", "NAK", "SYN", "ETB", "CAN", "EM",  "SUB", "ESC", "FS", "GS", "RS", "US",
};

// A mark needs something to stand on, or the platform puts a dotted circle under it.
constexpr const char* mark_carrier = "\u00A0";

bool is_boxed(char32_t c)
{
    return c < std::size(control_names) && c != '\t' && c != '\n' && c != '\r';
}

// Turns the area into linear coverage, and answers the smallest rectangle around what differs from the background.
recti linearise_and_find_ink(px_pixel_buffer scratch, vector2i size, uint32_t background, const uint8_t* to_linear)
{
    recti ink{ size.x, size.y, 0, 0 };
    for (int y = 0; y < size.y; y++)
        for (int x = 0; x < size.x; x++)
        {
            uint32_t& pixel = scratch.pixels[y * scratch.stride + x];
            if (pixel == background) // black and white are the same in linear light
                continue;
            ink = { std::min(ink.x1, x), std::min(ink.y1, y), std::max(ink.x2, x + 1), y + 1 };
            pixel = black_pixel | to_linear[uint8_t(pixel >> 16)] << 16 | to_linear[uint8_t(pixel >> 8)] << 8 |
                    to_linear[uint8_t(pixel)];
        }
    return ink;
}

// The box around a name's ink, with its corners knocked out.
recti make_box(px_pixel_buffer scratch, recti ink, recti limits)
{
    const recti box = intersect({ ink.x1 - 1, ink.y1 - 1, ink.x2 + 1, ink.y2 + 1 }, limits);
    for (const int y : { box.y1, box.y2 - 1 })
        for (const int x : { box.x1, box.x2 - 1 })
            scratch.pixels[y * scratch.stride + x] = black_pixel;
    return box;
}

} // namespace

cached_render_context::cached_render_context(vector2i size, double scale)
    : size(size), scale(scale), texture(px_create_texture(size.x, size.y, true))
{}

cached_render_context::~cached_render_context()
{
    px_destroy_render_context(context);
    px_release_texture(texture);
}

px_render_context* cached_render_context::get()
{
    if (!context && (context = px_render_to_texture(texture, scale)))
    {
        inc_ref(this);
        px_set_timeout(clear_cache, this, context_lifetime_ms);
    }
    return context;
}

void cached_render_context::clear_cache(void* self)
{
    auto* cache = static_cast<cached_render_context*>(self);
    px_destroy_render_context(std::exchange(cache->context, nullptr));
    dec_ref(cache);
}

std::string glyph_text(char32_t c)
{
    if (is_boxed(c))
        return control_names[c];
    if (c >= 0xD800 && c <= 0xDFFF)
        return "?";
    char utf8[5];
    convert_codepoint_to_utf8(int(c), utf8);
    return px_is_combining_mark(c) ? std::string(mark_carrier) + utf8 : utf8;
}

glyph_rasteriser::glyph_rasteriser(px_font_t* font, int line_height, gamma_ramp gamma)
    : font(font), line_height(line_height), gamma(gamma), arena(arena_block_size)
{}

float glyph_rasteriser::advance(char32_t c) const
{
    if (px_is_combining_mark(c))
        return 0;
    const float width = px_measure_string(font, glyph_text(c).c_str());
    if (c == '\n' && width == 0)
        return advance(' ');
    return is_boxed(c) ? width + box_extra_width : width;
}

glyph_bitmap glyph_rasteriser::render(char32_t c, int scale, double fraction)
{
    if (c == '\n')
        return {};

    const std::string text = glyph_text(c);
    const vector2i cell{ int(std::ceil(px_measure_string(font, text.c_str()))) * scale, line_height * scale };
    // Italics reach beyond their cell on either side.
    const int overhang = cell.y / 2;
    const vector2i size{ std::min(cell.x + 2 * overhang + spare_pixels, max_glyph_size),
                         std::min(cell.y + spare_pixels, max_glyph_size) };

    px_render_context* context = scratch_context(size, scale);
    px_pixel_buffer pixels;
    if (!context || !context->get_buffer(&pixels))
        return {};

    const bool boxed = is_boxed(c);
    const uint32_t background = boxed ? white_pixel : black_pixel;
    color_fill(pixels.pixels, pixels.stride, 0, 0, background, size.x, size.y);
    if (c == ' ')
    {
        color_fill(
            pixels.pixels, pixels.stride, std::min(overhang + std::max(0, cell.x / 2 - 1), size.x - space_dot_size),
            std::clamp(cell.y / 2 - 1, 0, size.y - space_dot_size), space_dot_pixel, space_dot_size, space_dot_size);
    }
    else
    {
        const double inset = boxed ? box_inset : 0;
        context->draw_text(font, { (overhang + fraction) / scale + inset, inset },
                           boxed ? color{ 0, 0, 0, 255 } : opaque_white, text.c_str());
        context->get_buffer(&pixels);
    }

    const recti ink = linearise_and_find_ink(pixels, size, background, gamma.to_linear);
    if (ink.empty())
        return {};
    // Fonts disagree on where a lone mark stands, so it is centred over a letter of common width.
    if (px_is_combining_mark(c))
        return keep(pixels, ink, int(std::lround((float(ink.x1 + ink.x2) + advance('e') * float(scale)) / 2)));
    return keep(pixels, boxed ? make_box(pixels, ink, { 0, 0, size.x, size.y }) : ink, overhang);
}

px_render_context* glyph_rasteriser::scratch_context(vector2i size, int scale)
{
    SP<cached_render_context>& cache = scratch[scale - 1];
    if (!cache || cache->size.x < size.x || cache->size.y < size.y)
    {
        const vector2i roomy{ int(std::bit_ceil(unsigned(size.x))), int(std::bit_ceil(unsigned(size.y))) };
        cache = make_sp<cached_render_context>(roomy, scale);
    }
    return cache->get();
}

glyph_bitmap glyph_rasteriser::keep(px_pixel_buffer scratch_pixels, recti ink, int origin_x)
{
    auto* pixels =
        reinterpret_cast<uint32_t*>(arena.alloc(alignof(uint32_t), sizeof(uint32_t) * ink.width() * ink.height()));
    bitblt(pixels, ink.width(), 0, 0, scratch_pixels.pixels, scratch_pixels.stride, ink.x1, ink.y1, ink.width(),
           ink.height());
    return { pixels, int16_t(ink.width()), int16_t(ink.height()), int16_t(ink.x1 - origin_x), int16_t(ink.y1) };
}
