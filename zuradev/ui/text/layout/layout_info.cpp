#include "zuradev/ui/text/layout/layout_info.h"

#include "zuradev/ui/text/layout/unicode_font.h"

namespace
{

// A tab that begins this near before a stop counts as beginning on it.
constexpr double tabStopTolerance = 0.001;

} // namespace

float FontLayoutInfo::lineAdvance() const
{
    return std::max(1.0f, font->lineHeight + linePaddingTop + linePaddingBottom);
}

float FontLayoutInfo::charWidth(double x, wchar_t c) const
{
    if (c != '\t')
        return font->charWidth(c);
    return float(tabWidth * std::ceil((x + tabStopTolerance) / tabWidth) - x);
}

float measureLeadingWhitespace(double x, zevur::usubstring text, const FontLayoutInfo& info)
{
    float width = 0;
    for (wchar_t c : text)
    {
        if (c != ' ' && c != '\t')
            break;
        width += info.charWidth(x + width, c);
    }
    return width;
}
