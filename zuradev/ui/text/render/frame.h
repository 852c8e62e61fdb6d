#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/layout/layout_info.h"

class Canvas;

// One drawing of an area of a layout. On the canvas x is that of the layout, and y counts from the top of the area.
struct Frame
{
    Frame(Canvas* canvas, const FontLayoutInfo& fontLayout, const interval2d& area);

    double height() const { return area.y1 - area.y0; }
    bool empty() const { return walked.y1 <= walked.y0; }

    // Converts the y of a walk over `walked`.
    double toCanvas(double y) const { return y + (walked.y0 - area.y0); }

    // Whether anything that belongs to a row, or to a stretch of one, can reach into the clip. y is the walk's.
    bool showsRow(double textTop) const { return textTop + lineAdvance >= 0 && textTop <= walked.y1 - walked.y0; }
    bool showsColumns(double x, double xEnd) const { return xEnd >= walked.x0 && x <= walked.x1; }

    Canvas* const canvas;
    const FontLayoutInfo& fontLayout;
    const float lineAdvance;
    const interval2d area;

    // The part of the area in the canvas's clip, so that repainting one row costs one row. Its margin takes in the
    // neighbours whose ink, underline or shape reaches into that.
    interval2d walked;
};
