#pragma once

#include "zuradev/ui/text/selection/selection_region.h"

// The stretch of a text that somebody has read and indexed. It grows by at least its own size, so that reading it
// afresh each time, for one place after the other, takes linear time altogether.
class GrowingStretch
{
public:
    bool holds(SelectionRegion region) const { return known.contains(region); }
    const SelectionRegion& region() const { return known; }

    // Answers what to read now. A region far away begins a new stretch.
    SelectionRegion growTo(SelectionRegion wanted, int64_t textSize)
    {
        const int64_t size = known.size();
        if (wanted.a > known.b + size || wanted.b < known.a - size)
            return known = wanted;
        if (wanted.a < known.a)
            known.a = std::max<int64_t>(std::min(wanted.a, known.a - size), 0);
        if (wanted.b > known.b)
            known.b = std::min(std::max(wanted.b, known.b + size), textSize);
        return known;
    }

private:
    SelectionRegion known{ -1, -1 };
};
