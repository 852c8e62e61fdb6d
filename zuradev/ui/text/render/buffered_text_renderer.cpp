#include "zuradev/ui/text/render/buffered_text_renderer.h"

#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/theme_images.h"

void BufferedTextRenderer::recordWrapGap(point rowStart)
{
    wrapGaps.push_back({ { lastRunEnd->x, frame.toCanvas(lastRunEnd->y) }, frame.area.x1, {}, style });
    wrapGaps.push_back({ { 0, frame.toCanvas(rowStart.y) }, rowStart.x, {}, style });
}

void BufferedTextRenderer::drawBufferedTextBackground() const
{
    for (const TextRecord& gap : wrapGaps)
        drawRunBackground(gap);
    for (const TextRecord& run : runs)
        drawRunBackground(run);
}

void BufferedTextRenderer::drawBufferedText() const
{
    for (const TextRecord& run : runs)
        drawTextRun(run);
    frame.fontLayout.font->flushDrawBuffer();
}

void BufferedTextRenderer::drawBufferedIndentGuides(const ViewStyle& viewStyle, const IndentRecord& following,
                                                    const IndentRecord& active)
{
    drawIndentGuides(frame, viewStyle, indents, following, active);
}

void BufferedTextRenderer::drawBufferedFoldMarkers() const
{
    const unsigned texture = folds.empty() ? 0 : themeImage(foldMarkerImage);
    if (!texture)
        return;
    for (const FoldRecord& fold : folds)
    {
        const double x = std::floor(fold.x + (fold.width - themeImageSize) / 2);
        const double y = std::ceil(frame.toCanvas(fold.y) + (frame.lineAdvance - themeImageSize) / 2) + 1;
        frame.canvas->drawTexture({ x, y, x + themeImageSize, y + themeImageSize }, texture, opaque_white);
    }
}
