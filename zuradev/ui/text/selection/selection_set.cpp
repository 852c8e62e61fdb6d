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
    return (sides == other.sides && tailShift == other.tailShift) || std::ranges::equal(*this, other);
}

void SelectionSet::add(SelectionRegion region)
{
    ++changeCount_;
    size_t first = countLeading([&](SelectionRegion r) { return liesStrictlyBefore(r, region); });
    size_t last = first;
    while (last < size() && !liesStrictlyBefore(region, (*this)[last]))
        ++last;

    auto& head = headUpTo(last);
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
    all().push_back(region);
    noteStored(size() - 1);
}

void SelectionSet::unsafeAssign(size_t index, SelectionRegion region)
{
    assert(index < size());
    ++changeCount_;
    auto& [head, tail] = own();
    if (index < head.size())
        head[index] = region;
    else
        tail[size() - 1 - index] = shifted(region, -tailShift);
    noteStored(index);
}

void SelectionSet::subtract(SelectionRegion cut)
{
    ++changeCount_;
    const auto [first, last] = indicesNear(cut);
    auto& head = headUpTo(last);
    auto kept = head.begin() + ptrdiff_t(first);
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
    headUpTo(size_t(position - begin()) + 1).pop_back();
    return position;
}

void SelectionSet::clear()
{
    ++changeCount_;
    sides.reset();
    mayOverlap = false;
}

void SelectionSet::clamp(int64_t low, int64_t high)
{
    ++changeCount_;
    for (SelectionRegion& region : all())
        for (int64_t* offset : { &region.a, &region.b })
            *offset = std::min(std::max(*offset, low), high);
    removeDuplicateSelectionRegions();
}

void SelectionSet::removeDuplicateSelectionRegions()
{
    ++changeCount_;
    auto& regions = all();
    regions.erase(std::ranges::unique(regions).begin(), regions.end());
    reviewOrder();
}

void SelectionSet::removeEmptySelectionRegions()
{
    ++changeCount_;
    std::erase_if(all(), [](const SelectionRegion& region) { return region.empty(); });
}

void SelectionSet::charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint, bool resetXpos)
{
    if (resetXpos)
        forgetXpos();
    for (SelectionRegion& region : gatherNear({ position, position }))
        region.charactersInserted(position, count, stayIfAtInsertPoint, resetXpos);
    tailShift += count;
    reviewOrder();
}

void SelectionSet::charactersErased(SelectionRegion erased, bool resetXpos)
{
    if (resetXpos)
        forgetXpos();
    const std::span<SelectionRegion> near = gatherNear(erased);
    for (SelectionRegion& region : near)
        region.charactersErased(erased, resetXpos);
    tailShift -= erased.size();
    if (const auto duplicates = std::ranges::unique(near); !duplicates.empty())
        own().head.resize(size_t(&duplicates.front() - own().head.data()));
    reviewOrder();
}

std::vector<SelectionRegion>& SelectionSet::headUpTo(size_t index)
{
    auto& [head, tail] = own();
    // A run of edits moves all regions over. Growing on the way would copy them again and again.
    if (auto& growing = head.size() > index ? tail : head; growing.capacity() < size())
        growing.reserve(std::max(size(), 2 * growing.capacity()));
    for (; head.size() > index; head.pop_back())
        tail.push_back(shifted(head.back(), -tailShift));
    for (; head.size() < index; tail.pop_back())
        head.push_back(shifted(tail.back(), tailShift));
    return head;
}

SelectionSet::Sides& SelectionSet::own()
{
    if (!sides || sides.use_count() > 1)
        sides = sides ? std::make_shared<Sides>(*sides) : std::make_shared<Sides>();
    return *sides;
}

// Makes that run the end of head. While there is none, and the gap is there, nothing has to change.
std::span<SelectionRegion> SelectionSet::gatherNear(SelectionRegion range)
{
    const auto [first, last] = indicesNear(range);
    if (first == last && last == (sides ? sides->head.size() : 0))
        return {};
    return std::span(headUpTo(last)).subspan(first);
}

// For how many regions from the start the predicate holds; it must fail for all the others.
template <class Predicate>
size_t SelectionSet::countLeading(Predicate holds) const
{
    size_t gap = sides ? sides->head.size() : 0;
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

void SelectionSet::noteStored(size_t index)
{
    SelectionRegion region = (*this)[index];
    mayHaveXpos |= region.xpos != SelectionRegion::noXpos;
    mayOverlap |= index > 0 && neighboursOverlap((*this)[index - 1], region);
    mayOverlap |= index + 1 < size() && neighboursOverlap(region, (*this)[index + 1]);
}

void SelectionSet::forgetXpos()
{
    if (!std::exchange(mayHaveXpos, false) || empty())
        return;
    auto& [head, tail] = own();
    for (auto* side : { &head, &tail })
        for (SelectionRegion& region : *side)
            region.xpos = SelectionRegion::noXpos;
}

// Returns to bisection once the overlaps are gone.
void SelectionSet::reviewOrder()
{
    mayOverlap = mayOverlap && std::adjacent_find(begin(), end(), neighboursOverlap) != end();
}
