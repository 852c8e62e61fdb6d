#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

// What the function makes of each region. Results that overlap merge.
template <class Function>
SelectionSet mapRegions(const SelectionSet& regions, Function map)
{
    SelectionSet mapped;
    mapped.reserve(regions.size());
    for (const SelectionRegion region : regions)
        mapped.add(map(region));
    return mapped;
}

// The region with its caret, and the caret's xpos, in another place. Without extend the anchor comes along.
constexpr SelectionRegion withCaret(SelectionRegion region, bool extend, int64_t pos,
                                    double xpos = SelectionRegion::noXpos)
{
    return { extend ? region.a : pos, pos, xpos };
}

// The caret that is left of a region on the side towards which a motion goes.
constexpr SelectionRegion collapsed(SelectionRegion region, bool forward)
{
    return withCaret(region, false, forward ? region.end() : region.begin());
}
