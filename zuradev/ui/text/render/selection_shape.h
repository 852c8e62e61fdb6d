#pragma once

#include "px/color.h"
#include "px/geometry.h"

#include <vector>

class Canvas;

// What a shape covers of one visual line, whose top is y.
struct SelectionRecord
{
    double y, x0, x1;
};

// One region as a connected figure over its visual lines, with every corner cut by a short diagonal.
class SelectionShape
{
public:
    struct Look
    {
        fcolor fillColour;
        fcolor borderColour;
        bool outline = true;
        bool fill = true;
    };

    SelectionShape(Canvas* canvas, double lineAdvance, const Look& look);

    // Runs come in the order of the text.
    void addRun(double lineTop, double x, double xEnd);

    // Fills the runs that were added and forgets them. Their outline waits, so that it can lie over redrawn text.
    void drawSelectionShape();
    void flushSelectionOutline();

    const Look look;

private:
    struct Corner;

    void drawSpan(const SelectionRecord* previous, const SelectionRecord& span, const SelectionRecord* next);
    void fillSelectionCorner(const Corner& corner);
    void addOutlineCorner(const Corner& corner);

    Canvas* const canvas;
    const double lineAdvance;
    const double pixel; // one device pixel, in points
    std::vector<SelectionRecord> spans;
    std::vector<point> leftSide, rightSide; // of the outline, from the top
};
