#include "zuradev/ui/text/render/token_styles.h"

#include "zuradev/ui/text/render/canvas.h"

namespace
{

Style styleInColour(const char* name)
{
    Style style;
    findColour(name, style.foreground);
    return style;
}

} // namespace

const Style* MisspellingStyles::misspellingStyleFor(const Style* style)
{
    if (wholeMisspellings)
        return &base;
    Style& variant = variants.try_emplace(style, *style).first->second;
    variant.underline = base.underline;
    variant.underlineColour = base.underlineColour;
    return &variant;
}

const Style* debugStyle(uint32_t buffer, uint32_t token)
{
    static const Style styles[2][2] = {
        { styleInColour("cornflowerblue"), styleInColour("deepskyblue") },
        { styleInColour("chocolate"), styleInColour("coral") },
    };
    return &styles[buffer % 2][token % 2];
}
