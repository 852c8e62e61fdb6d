#include "zuradev/ui/text/selection/tracked_region_stack.h"

#include "zuradev/ui/text/util/regex_util.h"

namespace
{

int startOfTarget(const DependentRegion& mirror)
{
    return mirror.target.first;
}

} // namespace

bool SharedTransform::operator==(const SharedTransform& other) const
{
    return data == other.data || (data && other.data && *data == *other.data);
}

const DependentRegion* TrackedRegionStack::FieldSet::mirrorThatStartsAt(int pointId) const
{
    const auto found = std::ranges::lower_bound(mirrors, pointId, {}, startOfTarget);
    return found != mirrors.end() && startOfTarget(*found) == pointId ? &*found : nullptr;
}

void TrackedRegionStack::add(size_t index, PointPair region)
{
    grownTo(index).regions.push_back(region);
}

void TrackedRegionStack::add(size_t index, DependentRegion mirror)
{
    std::vector<DependentRegion>& mirrors = grownTo(index).mirrors;
    mirrors.insert(std::ranges::upper_bound(mirrors, startOfTarget(mirror), {}, startOfTarget), std::move(mirror));
}

void TrackedRegionStack::insertAtCurrentIndex(const TrackedRegionStack& other)
{
    auto place = fieldSets.erase(fieldSets.begin() + ptrdiff_t(currentIndex_));
    fieldSets.insert(place, other.fieldSets.begin(), other.fieldSets.end());
}

void TrackedRegionStack::next()
{
    fieldSets[currentIndex_].mirrors.clear();
    currentIndex_ += currentIndex_ + 1 < size();
}

void TrackedRegionStack::prev()
{
    fieldSets[currentIndex_].mirrors.clear();
    currentIndex_ -= currentIndex_ > 0;
}

void TrackedRegionStack::recalculateGreedyPoints(TrackedPoints& points) const
{
    std::vector<int> ends;
    for (PointPair region : current().regions)
        ends.push_back(region.second);
    for (const DependentRegion& mirror : current().mirrors)
        ends.push_back(mirror.source.second);
    points.setGreedy(ends);
}

TrackedRegionStack::FieldSet& TrackedRegionStack::grownTo(size_t index)
{
    fieldSets.resize(std::max(size(), index + 1));
    return fieldSets[index];
}
