// The strip left of the text: line numbers, icons, and the marks of lines that hold a caret.
#pragma once

#include "px/color.h"
#include "px/geometry.h"
#include "zuradev/ui/text/selection/selection_set.h"

class Canvas;
class TextLayout;
struct ViewStyle;

// Stands beside every line in which one of the regions begins.
struct GutterIcon
{
    const SelectionSet* regions;
    unsigned texture;
    color tint;
};

struct GutterContents
{
    const SelectionSet& selection;
    std::vector<GutterIcon> icons; // of several for one line, the first shows
    bool lineNumbers = false;
    bool active = false;     // the view has the focus
    bool blockCaret = false; // the caret of a forward selection stands on its last character
};

// The width of the gutter without the column of the fold buttons. Nothing is laid out for it.
float measureGutter(const TextLayout& layout, bool lineNumbers);

// Draws with x = 0 at the gutter's left edge, and appends the rows whose highlight goes on across the text.
void paintGutter(TextLayout& layout, Canvas* canvas, const interval2d& area, const GutterContents& contents,
                 const ViewStyle& style, std::vector<interval2d>& textHighlights);
