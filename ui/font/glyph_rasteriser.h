#pragma once

#include "base/memory_arena.h"
#include "base/ref_counted.h"
#include "px/render_context.h"
#include "ui/font/gamma_conversion.h"

// A texture to draw glyphs on. Its render context lasts long enough for the glyphs of one frame to share it.
class cached_render_context : public ref_counted
{
public:
    cached_render_context(vector2i size, double scale);
    ~cached_render_context() override;

    px_render_context* get();
    static void clear_cache(void* self);

    const vector2i size; // in device pixels
    const double scale;

private:
    const unsigned texture;
    px_render_context* context = nullptr;
};

// The ink of a glyph: linear coverage in each colour channel.
struct glyph_bitmap
{
    const uint32_t* pixels = nullptr; // null without ink
    int16_t width = 0;
    int16_t height = 0;
    int16_t left = 0; // from the glyph's origin, in device pixels
    int16_t top = 0;
};

// What is shown for a code point: itself, the name of a control character, or "?" for a surrogate.
std::string glyph_text(char32_t c);

// Lets the platform draw single code points of one font, and keeps their images.
class glyph_rasteriser
{
public:
    glyph_rasteriser(px_font_t* font, int line_height, gamma_ramp gamma);

    // In points. It is 0 for a combining mark, whose ink lies left of its origin.
    float advance(char32_t c) const;

    // The image, moved right by a fraction of a device pixel. The scale is 1 or 2. A space gives a dot, and a control
    // character a box with its name.
    glyph_bitmap render(char32_t c, int scale, double fraction);

private:
    px_render_context* scratch_context(vector2i size, int scale);
    glyph_bitmap keep(px_pixel_buffer scratch, recti ink, int origin_x);

    px_font_t* const font;
    const int line_height;
    const gamma_ramp gamma;
    memory_arena arena;
    SP<cached_render_context> scratch[2]; // by scale
};
