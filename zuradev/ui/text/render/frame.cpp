#include "zuradev/ui/text/render/frame.h"

#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/canvas.h"

Frame::Frame(Canvas* canvas, const FontLayoutInfo& fontLayout, const interval2d& area)
    : canvas(canvas), fontLayout(fontLayout), lineAdvance(fontLayout.lineAdvance()), area(area)
{
    const rect clip = canvas->clipRect();
    const double top = std::max(clip.y1, 0.0), bottom = std::min(clip.y2, height());
    if (clip.empty() || bottom <= top)
        return;

    const double margin = lineAdvance + fontLayout.font->lineHeight + std::abs(fontLayout.linePaddingTop);
    walked = { clip.x1 - margin, area.y0 + std::floor(top - margin), clip.x2 + margin, area.y0 + bottom + margin };
}
