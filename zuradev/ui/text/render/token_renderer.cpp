#include "zuradev/ui/text/render/token_renderer.h"

#include "zuradev/ui/text/render/frame_painter.h"

TokenRenderer::TokenRenderer(TokenStorage& storage, float wrapWidth, const ViewStyle::Geometry& geometry,
                             SP<FoldData> folds)
    : TextLayout(storage, geometry.layoutInfo(wrapWidth, std::move(folds)))
{}

void TokenRenderer::draw(Canvas* canvas, const interval2d& area, const FrameContents& contents, const ViewStyle& style)
{
    const Frame frame(canvas, info().fontLayout, area);
    if (!frame.empty())
        FramePainter(*this, frame, contents, style).paint();
}
