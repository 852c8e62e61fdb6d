#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

#include <utility>
#include <vector>

// The ids of the points at which a region starts and ends.
using PointPair = std::pair<int, int>;

// Positions that move with the text, each known by an id: the ends of snippet fields.
class TrackedPoints
{
public:
    struct Point
    {
        bool operator==(const Point&) const = default;

        int64_t position;
        int id;
        bool greedy = false; // it moves behind what is typed at it
    };

    // The positions ascend, and lie between the same two neighbours. Their ids count up from the answer.
    int insertPoints(const std::vector<int64_t>& positions);
    void clear() { *this = {}; }

    // Null for an unknown id. Points lie in text order, so their addresses tell which of two at one position is first.
    const Point* getPoint(int id) const;
    SelectionRegion region(PointPair ends) const;
    SelectionSet buildSelectionSet(const std::vector<PointPair>& regions) const;
    bool operator==(const TrackedPoints&) const = default;

    // Makes these points greedy, and no others.
    void setGreedy(const std::vector<int>& ids);
    // Follows an insertion or, with a negative delta, an erasure. The rewriting of a mirror grows no field.
    void adjust(int64_t offset, int64_t delta, bool mirrorUpdate);

private:
    std::vector<Point> points;
    std::vector<uint32_t> indexById;
};
