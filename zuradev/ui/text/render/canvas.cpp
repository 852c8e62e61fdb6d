#include "zuradev/ui/text/render/canvas.h"

#include "px/font.h"
#include "ui/model/color_names.h"

namespace
{

constexpr struct
{
    const char* word;
    FontStyle flag;
    uint32_t platformFlag;
} fontOptions[] = {
    { "bold", fontBold, px_font_bold },
    { "no_antialias", fontNoAntialias, px_font_no_antialias },
    { "gray_antialias", fontGrayAntialias, px_font_gray_antialias },
    { "subpixel_antialias", fontSubpixelAntialias, 0x10 },
    { "italic", fontItalic, px_font_italic },
    { "directwrite", fontDirectWrite, 0x20 },
    { "no_round", fontNoRound, px_font_no_round },
};

} // namespace

unsigned font_style_from_string(const_substring word)
{
    for (const auto& option : fontOptions)
        if (word == option.word)
            return option.flag;
    return 0;
}

uint32_t platformFontFlags(unsigned flags)
{
    uint32_t platformFlags = 0;
    for (const auto& option : fontOptions)
        if (flags & option.flag)
            platformFlags |= option.platformFlag;
    return platformFlags;
}

bool findColour(const char* name, fcolor& out)
{
    color found;
    if (!find_color_by_name(name, &found))
        return false;
    out = to_fcolor(found);
    return true;
}
