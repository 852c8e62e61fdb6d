#pragma once

#include "px/detail/c_ptr.h"
#include "px/font.h"

#include <pango/pangocairo.h>

#include <string>

struct font_key
{
    std::string name;
    float size;
    uint32_t flags;

    auto operator<=>(const font_key&) const = default;
};

// A font of px/font.h, as Pango has it. Its widths do not depend on the scale at which it is drawn.
struct px_font_t
{
    explicit px_font_t(font_key key);

    // Lays the text out as one line, which lasts until the next call.
    PangoLayoutLine* shape(const char* text);

    const font_key key;
    unsigned ref_count = 0;
    c_ptr<PangoLayout, g_object_unref> layout;
    float line_height;
    float ascent; // a whole number, which keeps the baseline on a pixel
};
