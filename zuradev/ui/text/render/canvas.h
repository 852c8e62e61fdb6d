#pragma once

#include "base/substring.h"
#include "px/color.h"
#include "px/geometry.h"

class UnicodeFont;

// The flags of Canvas::loadFont.
enum FontStyle : unsigned
{
    fontBold = 1,
    fontNoAntialias = 2,
    fontGrayAntialias = 4,
    fontSubpixelAntialias = 8,
    fontItalic = 16,
    fontDirectWrite = 32,
    fontNoRound = 64,
};

// The flag that a word of "font_options" names, or 0.
unsigned font_style_from_string(const_substring word);

// The same flags as px_create_font takes them.
uint32_t platformFontFlags(unsigned flags);

// A colour's name or "#" notation. False leaves out as it was.
bool findColour(const char* name, fcolor& out);

// What text views draw on, in view coordinates, and get their fonts from. Main thread only.
class Canvas
{
public:
    virtual ~Canvas() = default;

    // The canvas owns the font, and gives the same one for the same arguments. The face "#System" is the interface's,
    // and "#Null" a NullFont.
    virtual UnicodeFont* loadFont(const std::wstring& face, float size, unsigned flags) = 0;

    virtual double dpi_scale_factor() = 0;

    // Nothing that is drawn outside it shows.
    virtual rect clipRect() = 0;

    // A quad includes both its corners.
    virtual void drawQuad(const interval2d& area, const fcolor& colour) = 0;
    virtual void drawRect(const rect& area, const fcolor& colour) = 0;
    virtual void drawTexture(const rect& area, unsigned texture, color tint) = 0;

    // A reduced picture has no lines.
    virtual void drawLine(const point& a, const point& b, const fcolor& colour) = 0;
    // Straight down or right from a, with dots on even device coordinates.
    virtual void drawStippledLine(const point& a, const point& b, const fcolor& colour) = 0;
    // One device pixel wide, without its last point. Only upright, level and diagonal segments are drawn.
    virtual void drawPolyLine(const point* points, unsigned count, const fcolor& colour) = 0;
};
