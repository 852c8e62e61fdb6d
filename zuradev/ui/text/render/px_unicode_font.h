#pragma once

#include "px/font.h"
#include "ui/font/mini_texture_font.h"
#include "ui/font/texture_font.h"
#include "zuradev/ui/text/layout/unicode_font.h"

class px_canvas;

// A platform font that draws on a px_canvas: with real glyphs at its own size, and with tiny ones when it is scaled.
class px_unicode_font final : public UnicodeFont
{
public:
    // Takes over the caller's reference to the font.
    px_unicode_font(px_font_t* font, px_canvas* canvas);
    ~px_unicode_font() override;

    px_font_t* px_font() const { return textureFont.font; }

    void fillCharWidthTable(int first, int count, float* out) const override;
    void draw(point p, zevur::usubstring text, color ink, bool drawSpaces) override;

private:
    px_canvas* const canvas;
    mutable texture_font textureFont;
    mini_texture_font miniFont;
};
