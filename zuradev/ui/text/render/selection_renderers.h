// The three ways to draw a region over text that is on the canvas already. Each is shown the pieces of one region,
// draws them in renderSelection, and is then ready for the next.
#pragma once

#include "zuradev/ui/text/render/base_visual_text_renderer.h"
#include "zuradev/ui/text/render/selection_shape.h"

// A shape, and the text in it once more in the one colour of a style.
class SelectionTextRenderer : public BaseVisualTextRenderer
{
public:
    SelectionTextRenderer(const Frame& frame, unsigned flags, const Style* selectionStyle,
                          const SelectionShape::Look& look);

    void emit(point p, double xEnd, zevur::usubstring text);
    void renderSelection();

protected:
    template <class DrawRun>
    void renderShapeAround(DrawRun drawRun);

private:
    SelectionShape shape;
    std::vector<TextRecord> runs;
};

// The same shape, in which the text keeps the styles of its tokens.
class TransparentSelectionTextRenderer : public SelectionTextRenderer
{
public:
    using SelectionTextRenderer::SelectionTextRenderer;

    void renderSelection();
};

// Plain rectangles, for the minimap, which is too small to show a shape.
class SimpleSelectionTextRenderer : public BaseVisualTextRenderer
{
public:
    SimpleSelectionTextRenderer(const Frame& frame, const Style* selectionStyle);

    void emit(point p, double xEnd, zevur::usubstring text);
    void renderSelection();

private:
    std::vector<TextRecord> row; // whose background is filled in one stroke
};
