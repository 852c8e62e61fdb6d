#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

#include <limits>

// Goes through a set of regions, such as folds, along with a walk over the text. It stands on the first one that ends
// after the walk's position, and passes empty ones.
class RegionCursor
{
public:
    explicit RegionCursor(const SelectionSet& regions, int64_t position = 0) : regions(regions) { seek(position); }

    void seek(int64_t position)
    {
        next = std::partition_point(regions.begin(), regions.end(),
                                    [&](SelectionRegion r) { return r.end() <= position; });
        step();
    }

    // Goes on to a position a little further on.
    void advanceTo(int64_t position)
    {
        while (region.b <= position)
            step();
    }

    // The region on which it stands, forwards. After the last one, a region beyond the end of every text.
    SelectionRegion current() const { return region; }
    bool atEnd() const { return region.a == never; }

    // Whether the region holds some of the text from the walk's position to the end; or all of that, and more before
    // it.
    bool touches(int64_t end) const { return region.a < end; }
    bool covers(int64_t position, int64_t end) const { return region.a < position && end <= region.b; }

private:
    static constexpr int64_t never = std::numeric_limits<int64_t>::max();

    void step()
    {
        next = std::find_if(next, regions.end(), [](SelectionRegion r) { return !r.empty(); });
        region = { never, never };
        if (next == regions.end())
            return;
        region = { next->begin(), next->end() };
        ++next;
    }

    const SelectionSet& regions;
    SelectionSet::const_iterator next;
    SelectionRegion region;
};
