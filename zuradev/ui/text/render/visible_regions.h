// Which regions of a set can show, however many it has.
#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/selection/selection_set.h"

class TextLayout;

// The indices [first, last) of the regions that meet or touch the range.
std::pair<size_t, size_t> visibleRegions(SelectionRegion visible, const SelectionSet& regions);

// The text in and near an area. It has gaps where much is folded away, or lies beside the area in a very long row.
std::vector<SelectionRegion> visibleStretches(TextLayout& layout, const interval2d& area);

// Calls the function once with each region that meets or touches one of the stretches.
template <class Function>
void forEachVisibleRegion(const std::vector<SelectionRegion>& stretches, const SelectionSet& regions, Function function)
{
    size_t next = 0;
    for (const SelectionRegion& stretch : stretches)
    {
        const auto [first, last] = visibleRegions(stretch, regions);
        for (next = std::max(next, first); next < last; next++)
            function(regions[next]);
    }
}
