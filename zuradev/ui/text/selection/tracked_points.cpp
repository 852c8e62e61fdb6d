#include "zuradev/ui/text/selection/tracked_points.h"

int TrackedPoints::insertPoints(const std::vector<int64_t>& positions)
{
    const int firstId = int(points.size());
    if (positions.empty())
        return firstId;

    std::vector<Point>& head = points.headUpTo(points.countBefore(positions[0] + 1, &Point::position));
    for (const int64_t position : positions)
        head.push_back({ position, int(points.size()) });
    return firstId;
}

std::optional<TrackedPoints::Point> TrackedPoints::getPoint(int id) const
{
    return size_t(id) < points.size() ? std::optional(points[indexOf(id)]) : std::nullopt;
}

std::vector<int> TrackedPoints::idsAt(int64_t position) const
{
    std::vector<int> ids;
    for (size_t i = points.countBefore(position, &Point::position); i < points.size(); ++i)
    {
        const Point point = points[i];
        if (point.position != position)
            break;
        ids.push_back(point.id);
    }
    return ids;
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
    std::vector<Point>& all = points.all();
    for (Point& point : all)
        point.greedy = false;
    for (int id : ids)
        all[indexOf(id)].greedy = true;
}

void TrackedPoints::adjust(int64_t offset, int64_t delta, bool mirrorUpdate)
{
    // Once a point has moved, all behind it move, which keeps the order of those that share a position.
    size_t first = points.countBefore(offset, &Point::position);
    const auto stays = [&](const Point& point) { return point.position == offset && (!point.greedy || mirrorUpdate); };
    while (first < points.size() && stays(points[first]))
        ++first;
    moveFrom(first, offset, delta);
}

size_t TrackedPoints::indexOf(int id) const
{
    if (indexById.size() != points.size())
    {
        indexById.resize(points.size());
        for (size_t i = 0; i < points.size(); ++i)
            indexById[size_t(points[i].id)] = uint32_t(i);
    }
    return indexById[size_t(id)];
}

void TrackedPoints::moveFrom(size_t first, int64_t offset, int64_t delta)
{
    const size_t behind = std::max(first, points.countBefore(offset - delta, &Point::position));
    std::vector<Point>& head = points.headUpTo(behind);
    for (size_t i = first; i < behind; ++i)
        head[i].position = offset;
    points.shiftTail(delta);
}
