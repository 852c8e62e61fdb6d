#include "zuradev/ui/text/selection/selection_set.h"

#include <cassert>
#include <utility>

namespace
{

// Two regions merge unless one of them lies strictly before the other.
bool liesStrictlyBefore(const SelectionRegion& x, const SelectionRegion& y)
{
    return x.empty() || y.empty() ? x.end() < y.begin() : x.end() <= y.begin();
}

bool neighboursOverlap(const SelectionRegion& first, const SelectionRegion& second)
{
    return first.end() > second.begin() || first == second;
}

} // namespace

bool SelectionSet::contains(SelectionRegion region) const
{
    auto [first, last] = indicesNear({ region.a, region.a });
    return std::any_of(begin() + first, begin() + last, [&](SelectionRegion r) { return r.contains(region); });
}

bool SelectionSet::operator==(const SelectionSet& other) const
{
    return std::ranges::equal(*this, other);
}

void SelectionSet::add(SelectionRegion region)
{
    ++changeCount_;
    size_t first = countLeading([&](SelectionRegion r) { return liesStrictlyBefore(r, region); });
    size_t last = first;
    while (last < size() && !liesStrictlyBefore(region, (*this)[last]))
        ++last;

    moveGap(last);
    for (size_t i = first; i < last; ++i)
        region = region.cover(head[i]);
    head.resize(first);
    head.push_back(region);
    noteStored(first);
}

void SelectionSet::addAll(SelectionSet other)
{
    for (SelectionRegion region : other)
        add(region);
}

void SelectionSet::unsafeAdd(SelectionRegion region)
{
    ++changeCount_;
    moveGap(size());
    head.push_back(region);
    noteStored(size() - 1);
}

void SelectionSet::unsafeAssign(size_t index, SelectionRegion region)
{
    assert(index < size());
    ++changeCount_;
    if (index < head.size())
        head[index] = region;
    else
        tail[size() - 1 - index] = shifted(region, -tailShift);
    noteStored(index);
}

void SelectionSet::subtract(SelectionRegion cut)
{
    ++changeCount_;
    auto kept = gatherNear(cut);
    for (auto next = kept; next != head.end(); ++next)
    {
        SelectionRegion region = *next;
        if (cut.contains(region))
            continue;

        bool beginsBefore = region.begin() < cut.begin();
        if (beginsBefore && region.end() > cut.end())
        {
            *next = { region.begin(), cut.begin() };
            head.erase(kept, next);
            add({ cut.end(), region.end() });
            return;
        }
        if (beginsBefore && region.contains(cut.begin()))
            region = region.withRange(region.begin(), cut.begin());
        else if (region.contains(cut.end()))
            region = region.withRange(cut.end(), region.end());
        *kept++ = region;
    }
    head.erase(kept, head.end());
}

SelectionSet::const_iterator SelectionSet::erase(const_iterator position)
{
    assert(begin() <= position && position < end());
    ++changeCount_;
    moveGap(size_t(position - begin()) + 1);
    head.pop_back();
    return position;
}

void SelectionSet::clear()
{
    ++changeCount_;
    head.clear();
    tail.clear();
    mayOverlap = false;
}

void SelectionSet::clamp(int64_t low, int64_t high)
{
    ++changeCount_;
    moveGap(size());
    for (SelectionRegion& region : head)
        for (int64_t* offset : { &region.a, &region.b })
            *offset = std::min(std::max(*offset, low), high);
    removeDuplicateSelectionRegions();
}

void SelectionSet::removeDuplicateSelectionRegions()
{
    ++changeCount_;
    moveGap(size());
    dropDuplicates(head.begin());
    reviewOrder();
}

void SelectionSet::removeEmptySelectionRegions()
{
    ++changeCount_;
    moveGap(size());
    std::erase_if(head, [](const SelectionRegion& region) { return region.empty(); });
}

void SelectionSet::charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint, bool resetXpos)
{
    if (resetXpos)
        forgetXpos();
    for (auto region = gatherNear({ position, position }); region != head.end(); ++region)
        region->charactersInserted(position, count, stayIfAtInsertPoint, resetXpos);
    tailShift += count;
    reviewOrder();
}

void SelectionSet::charactersErased(SelectionRegion erased, bool resetXpos)
{
    if (resetXpos)
        forgetXpos();
    auto first = gatherNear(erased);
    for (auto region = first; region != head.end(); ++region)
        region->charactersErased(erased, resetXpos);
    tailShift -= erased.size();
    dropDuplicates(first);
    reviewOrder();
}

// For how many regions from the start the predicate holds; it must fail for all the others.
template <class Predicate>
size_t SelectionSet::countLeading(Predicate holds) const
{
    size_t gap = head.size();
    bool atGap = (gap == 0 || holds((*this)[gap - 1])) && (gap == size() || !holds((*this)[gap]));
    return atGap ? gap : size_t(std::partition_point(begin(), end(), holds) - begin());
}

// A run of regions such that all before it end before the range, and all after it begin after the range.
std::pair<size_t, size_t> SelectionSet::indicesNear(SelectionRegion range) const
{
    if (mayOverlap)
        return { 0, size() };

    size_t first = countLeading([&](SelectionRegion r) { return r.end() < range.begin(); });
    size_t last = first;
    while (last < size() && (*this)[last].begin() <= range.end())
        ++last;
    return { first, last };
}

// Makes that run the end of head, and answers where it begins.
SelectionSet::HeadPosition SelectionSet::gatherNear(SelectionRegion range)
{
    auto [first, last] = indicesNear(range);
    moveGap(last);
    return head.begin() + ptrdiff_t(first);
}

void SelectionSet::moveGap(size_t index)
{
    for (; head.size() > index; head.pop_back())
        tail.push_back(shifted(head.back(), -tailShift));
    for (; head.size() < index; tail.pop_back())
        head.push_back(shifted(tail.back(), tailShift));
}

void SelectionSet::noteStored(size_t index)
{
    SelectionRegion region = (*this)[index];
    mayHaveXpos |= region.xpos != SelectionRegion::noXpos;
    mayOverlap |= index > 0 && neighboursOverlap((*this)[index - 1], region);
    mayOverlap |= index + 1 < size() && neighboursOverlap(region, (*this)[index + 1]);
}

void SelectionSet::forgetXpos()
{
    if (!std::exchange(mayHaveXpos, false))
        return;
    for (auto* side : { &head, &tail })
        for (SelectionRegion& region : *side)
            region.xpos = SelectionRegion::noXpos;
}

void SelectionSet::dropDuplicates(HeadPosition from)
{
    head.erase(std::unique(from, head.end()), head.end());
}

// Returns to bisection once the overlaps are gone.
void SelectionSet::reviewOrder()
{
    mayOverlap = mayOverlap && std::adjacent_find(begin(), end(), neighboursOverlap) != end();
}
