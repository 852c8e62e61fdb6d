#include "zuradev/ui/text/render/px_unicode_font.h"

#include "zuradev/ui/text/render/fingerprint_canvas.h"
#include "zuradev/ui/text/render/px_canvas.h"

px_unicode_font::px_unicode_font(px_font_t* font, px_canvas* canvas)
    : UnicodeFont(std::ceil(px_font_line_height(font))), canvas(canvas), textureFont(font), miniFont(font)
{}

px_unicode_font::~px_unicode_font()
{
    px_destroy_font(px_font());
}

void px_unicode_font::fillCharWidthTable(int first, int count, float* out) const
{
    for (int i = 0; i < count; i++)
        out[i] = textureFont.measure_glyph(char32_t(first) + i);
}

void px_unicode_font::draw(point p, zevur::usubstring text, color ink, bool drawSpaces)
{
    if (canvas->fingerprint)
        canvas->fingerprint->drawText(*this, p, text, ink, drawSpaces);
    else if (const double scale = canvas->scale; scale != 1)
        miniFont.draw_code_points(canvas->context, { p.x * scale, p.y * scale }, ink, text.view(), scale);
    else
        textureFont.draw_code_points(canvas->context, p, ink, text.view(), drawSpaces);
}
