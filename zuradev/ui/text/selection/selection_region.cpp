#include "zuradev/ui/text/selection/selection_region.h"

bool SelectionRegion::intersects(const SelectionRegion& other) const
{
    bool sameRange = begin() == other.begin() && end() == other.end();
    return sameRange || (begin() < other.end() && other.begin() < end());
}

bool SelectionRegion::intersectsOrAdjacentIfEmpty(const SelectionRegion& other) const
{
    return intersects(other) || (empty() && other.contains(a)) || (other.empty() && contains(other.a));
}

SelectionRegion SelectionRegion::cover(const SelectionRegion& other) const
{
    return withRange(std::min(begin(), other.begin()), std::max(end(), other.end()));
}

SelectionRegion SelectionRegion::intersection(const SelectionRegion& other) const
{
    if (end() <= other.begin() || begin() >= other.end())
        return {};
    return { std::max(begin(), other.begin()), std::min(end(), other.end()) };
}

void SelectionRegion::charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint, bool resetXpos)
{
    if (resetXpos)
        xpos = noXpos;

    bool pushedWhole = begin() > position || (begin() == position && !(empty() && stayIfAtInsertPoint));
    for (int64_t* offset : { &a, &b })
        if (pushedWhole || *offset > position)
            *offset += count;
}

void SelectionRegion::charactersErased(SelectionRegion erased, bool resetXpos)
{
    if (resetXpos)
        xpos = noXpos;

    for (int64_t* offset : { &a, &b })
        if (*offset > erased.begin())
            *offset = std::max(erased.begin(), *offset - erased.size());
}
