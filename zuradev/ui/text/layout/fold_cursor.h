#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

#include <limits>

// Goes through a set of folds along with a walk over the text. It stands on the first one that ends after the walk's
// position, and passes empty ones.
class FoldCursor
{
public:
    explicit FoldCursor(const SelectionSet& folds, int64_t position = 0) : folds(folds) { seek(position); }

    void seek(int64_t position)
    {
        next = std::partition_point(folds.begin(), folds.end(), [&](SelectionRegion r) { return r.end() <= position; });
        step();
    }

    // For a position a little further on.
    void advanceTo(int64_t position)
    {
        while (fold.b <= position)
            step();
    }

    // Forwards. After the last fold it lies beyond every text.
    SelectionRegion current() const { return fold; }

    // Whether it hides some, or all, of the text from the position to that end. With all, the marker stands before it.
    bool touches(int64_t end) const { return fold.a < end; }
    bool hides(int64_t position, int64_t end) const { return fold.a < position && end <= fold.b; }

private:
    static constexpr int64_t never = std::numeric_limits<int64_t>::max();

    void step()
    {
        next = std::find_if(next, folds.end(), [](SelectionRegion r) { return !r.empty(); });
        fold = { never, never };
        if (next == folds.end())
            return;
        fold = { next->begin(), next->end() };
        ++next;
    }

    const SelectionSet& folds;
    SelectionSet::const_iterator next;
    SelectionRegion fold;
};
