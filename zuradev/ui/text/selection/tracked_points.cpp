#include "zuradev/ui/text/selection/tracked_points.h"

int TrackedPoints::insertPoints(const std::vector<int64_t>& positions)
{
    const int firstId = int(points.size());
    if (positions.empty())
        return firstId;

    const size_t first = size_t(std::ranges::upper_bound(points, positions[0], {}, &Point::position) - points.begin());
    points.insert(points.begin() + ptrdiff_t(first), positions.size(), {});
    for (size_t i = 0; i < positions.size(); ++i)
        points[first + i] = { positions[i], firstId + int(i) };

    indexById.resize(points.size());
    for (size_t i = first; i < points.size(); ++i)
        indexById[points[i].id] = uint32_t(i);
    return firstId;
}

const TrackedPoints::Point* TrackedPoints::getPoint(int id) const
{
    return size_t(id) < indexById.size() ? &points[indexById[id]] : nullptr;
}

SelectionRegion TrackedPoints::region(PointPair ends) const
{
    return { getPoint(ends.first)->position, getPoint(ends.second)->position };
}

SelectionSet TrackedPoints::buildSelectionSet(const std::vector<PointPair>& regions) const
{
    SelectionSet set;
    for (PointPair ends : regions)
        set.add(region(ends));
    return set;
}

void TrackedPoints::setGreedy(const std::vector<int>& ids)
{
    for (Point& point : points)
        point.greedy = false;
    for (int id : ids)
        points[indexById[id]].greedy = true;
}

void TrackedPoints::adjust(int64_t offset, int64_t delta, bool mirrorUpdate)
{
    // Once a point has moved, all behind it move, which keeps the order of those that share a position.
    auto moves = [&](const Point& point) { return point.position > offset || (point.greedy && !mirrorUpdate); };
    auto atOffset = std::ranges::lower_bound(points, offset, {}, &Point::position);
    for (auto point = std::find_if(atOffset, points.end(), moves); point != points.end(); ++point)
        point->position = std::max(offset, point->position + delta);
}
