#pragma once

#include "zuradev/ui/text/layout/text_layout.h"
#include "zuradev/ui/text/render/fold_candidates.h"
#include "zuradev/ui/text/render/frame_contents.h"
#include "zuradev/ui/text/render/gutter.h"
#include "zuradev/ui/text/render/view_style.h"

// A layout that can draw itself. An area is in view coordinates, and its top is y = 0 on the canvas. Drawing costs by
// what lies in the canvas's clip: not by the length of the text, nor by the number of regions.
class TokenRenderer : public TextLayout
{
public:
    TokenRenderer(TokenStorage& storage, float wrapWidth, const ViewStyle::Geometry& geometry, SP<FoldData> folds);

    float gutterWidth(bool lineNumbers) const { return measureGutter(*this, lineNumbers); }

    // Appends the rows whose highlight goes on across the text.
    void drawGutter(Canvas* canvas, const interval2d& area, const GutterContents& contents, const ViewStyle& style,
                    std::vector<interval2d>& textHighlights)
    {
        paintGutter(*this, canvas, area, contents, style, textHighlights);
    }

    // The background is the caller's. An absurdly tall area is not drawn.
    void draw(Canvas* canvas, const interval2d& area, const FrameContents& contents, const ViewStyle& style);

    // Appends the lines that get a fold button. Their y counts from the top of the area.
    void extractFoldCandidateLocations(const interval2d& area, std::vector<FoldCandidate>* out)
    {
        findFoldCandidates(*this, area, out);
    }
};
