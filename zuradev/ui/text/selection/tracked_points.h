#pragma once

#include "zuradev/ui/text/selection/selection_set.h"
#include "zuradev/ui/text/selection/shifting_list.h"

#include <optional>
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
        void shift(int64_t by) { position += by; }

        int64_t position;
        int id;
        bool greedy = false; // it moves behind what is typed at it
    };

    // Adds points at these positions, which ascend and lie between the same two neighbours. Answers the id of the
    // first; the others follow it.
    int insertPoints(const std::vector<int64_t>& positions);
    void clear() { *this = {}; }

    // None for an unknown id.
    std::optional<Point> getPoint(int id) const;
    // Whether the first comes before the other, also when both are at one position.
    bool isBefore(int id, int otherId) const { return indexOf(id) < indexOf(otherId); }
    std::vector<int> idsAt(int64_t position) const;
    SelectionRegion region(PointPair ends) const;
    SelectionSet buildSelectionSet(const std::vector<PointPair>& regions) const;
    bool operator==(const TrackedPoints& other) const { return points == other.points; }

    // Makes these points greedy, and no others.
    void setGreedy(const std::vector<int>& ids);
    // Follows an insertion or, with a negative delta, an erasure. The rewriting of a mirror grows no field.
    void adjust(int64_t offset, int64_t delta, bool mirrorUpdate);
    // Follows an insertion at this point, which moves behind it, and so do all after it.
    void insertBefore(int id, int64_t count) { moveFrom(indexOf(id), getPoint(id)->position, count); }

private:
    size_t indexOf(int id) const;
    void moveFrom(size_t first, int64_t offset, int64_t delta);

    ShiftingList<Point> points;
    // Made anew when somebody asks after points have come, since thousands of snippets may come in a row.
    mutable std::vector<uint32_t> indexById;
};
