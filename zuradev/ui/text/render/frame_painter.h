#pragma once

#include "zuradev/ui/text/render/buffered_text_renderer.h"
#include "zuradev/ui/text/render/frame_contents.h"
#include "zuradev/ui/text/render/selection_shape.h"

// Draws the layers of one frame of text, from the back to the front.
class FramePainter
{
public:
    FramePainter(TextLayout& layout, const Frame& frame, const FrameContents& contents, const ViewStyle& style);

    void paint();

private:
    void drawLineHighlightsAndRulers() const;
    void drawRegionShapes(const StyledRegions& styled) const;
    void drawCurrentSelection() const;
    void drawSelection(const SelectionSet& regions, const Style* regionStyle, const SelectionShape::Look& look,
                       bool transparent) const;
    void drawEmptyRegions(const StyledRegions& styled) const;
    void drawGuides();
    void annotateBrackets() const;
    void annotate(const HighlightOptions& options, SelectionRegion first, SelectionRegion second) const;

    template <class R>
    void drawEach(const SelectionSet& regions, R renderer) const;

    TextLayout& layout;
    const Frame& frame;
    const FrameContents& contents;
    const ViewStyle& style;
    const std::vector<SelectionRegion> visible;
    const int64_t bound; // the text is lexed up to here
    BufferedTextRenderer text;
};
