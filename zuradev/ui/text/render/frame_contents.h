// What a frame shows beside the text itself. It borrows all sets, and looks only at their visible regions.
#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/selection/selection_set.h"
#include "zuradev/ui/text/style/style.h"

#include <optional>
#include <span>

// How the regions of one set are drawn.
struct RegionStyle
{
    Style style;
    bool drawShape = true;
    bool outline = true;
    bool fill = true;
    bool drawEmpty = false;        // a marker for each empty region
    bool markAll = false;          // and for the others too
    bool emptyAsUnderline = false; // which lies under the character
};

struct StyledRegions
{
    RegionStyle look;
    const SelectionSet* regions;
};

// The caret, when that is all there is to a selection.
inline std::optional<int64_t> loneCaret(const SelectionSet& selection)
{
    return selection.size() == 1 && selection.front().empty() ? std::optional(selection.front().b) : std::nullopt;
}

// Whether the position is just before or after one bracket of the pair.
inline bool touchesBracket(SelectionRegion pair, int64_t position)
{
    return position == pair.a || position == pair.a + 1 || position == pair.b - 1 || position == pair.b;
}

struct FrameContents
{
    const SelectionSet& selection;
    std::vector<StyledRegions> regions; // from the back to the front
    std::span<const interval2d> lineHighlights;

    // Empty for none.
    SelectionRegion brackets; // from the opening one to behind the closing one
    SelectionRegion openTag;
    SelectionRegion closeTag;

    bool active = false;     // the view has the focus
    bool findResult = false; // the selection is what a search has found
    bool inMinimap = false;  // which has no room for details
};
