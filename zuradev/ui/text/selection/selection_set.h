#pragma once

#include "zuradev/ui/text/selection/selection_region.h"

#include <iterator>
#include <memory>
#include <span>
#include <vector>

// Regions of one document in ascending order: the selection of a view, its folds, the matches of a search.
//
// A change costs about as much as the number of regions between it and the change before, so a command that edits at
// each of a hundred thousand carets, forwards or backwards, takes linear time. Regions are handed out by value.
//
// Copies share their regions until one of them changes, so the undo history costs memory only for what is different.
class SelectionSet
{
public:
    class const_iterator;
    using iterator = const_iterator;
    using value_type = SelectionRegion;

    SelectionSet() = default;
    explicit SelectionSet(SelectionRegion region) { add(region); }

    size_t size() const { return sides ? sides->head.size() + sides->tail.size() : 0; }
    bool empty() const { return size() == 0; }
    SelectionRegion operator[](size_t index) const
    {
        const auto& [head, tail] = *sides;
        return index < head.size() ? head[index] : shifted(tail[size() - 1 - index], tailShift);
    }
    SelectionRegion front() const { return (*this)[0]; }
    SelectionRegion back() const { return (*this)[size() - 1]; }
    const_iterator begin() const;
    const_iterator end() const;

    // Whether a single region holds all of this one.
    bool contains(SelectionRegion region) const;
    // Compares the regions alone.
    bool operator==(const SelectionSet& other) const;
    // Raised by every call that may change the set, except those that follow an edit of the text.
    uint32_t changeCount() const { return changeCount_; }

    // Merges the region, whose direction wins, with all that it overlaps. Only carets merge with what they touch.
    void add(SelectionRegion region);
    void addAll(SelectionSet other);
    // These neither sort nor merge: the caller supplies the order.
    void unsafeAdd(SelectionRegion region);
    void unsafeAssign(size_t index, SelectionRegion region);
    void reserve(size_t count) { all().reserve(count); }

    // Takes these characters out of the regions, which may split one in two.
    void subtract(SelectionRegion cut);
    // Answers the position of the next region.
    const_iterator erase(const_iterator position);
    void clear();
    // Moves every end into the range, and removes the duplicates.
    void clamp(int64_t low, int64_t high);
    void removeDuplicateSelectionRegions();
    void removeEmptySelectionRegions();

    // Follow an edit of the text. Regions may come to touch; of those that an erasure makes equal, the first stays.
    void charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint, bool resetXpos);
    void charactersErased(SelectionRegion erased, bool resetXpos);

private:
    // The regions on both sides of a gap, where changes are made. An edit moves all behind it through tailShift.
    struct Sides
    {
        std::vector<SelectionRegion> head;
        std::vector<SelectionRegion> tail; // last first
    };

    static SelectionRegion shifted(SelectionRegion r, int64_t by) { return { r.a + by, r.b + by, r.xpos }; }

    // The regions that are about to change, no longer shared with copies of the set. Both move the gap.
    std::vector<SelectionRegion>& headUpTo(size_t index);
    std::vector<SelectionRegion>& all() { return headUpTo(size()); }
    Sides& own();
    std::span<SelectionRegion> gatherNear(SelectionRegion range);

    template <class Predicate>
    size_t countLeading(Predicate holds) const;
    std::pair<size_t, size_t> indicesNear(SelectionRegion range) const;
    void noteStored(size_t index);
    void forgetXpos();
    void reviewOrder();

    std::shared_ptr<Sides> sides; // null while there are no regions
    int64_t tailShift = 0;
    uint32_t changeCount_ = 0;
    bool mayHaveXpos = false;
    bool mayOverlap = false; // an unsafe call left overlapping or equal neighbours, which bisection would miss
};

class SelectionSet::const_iterator
{
public:
    struct pointer
    {
        const SelectionRegion* operator->() const { return &region; }
        SelectionRegion region;
    };
    using iterator_category = std::random_access_iterator_tag;
    using value_type = SelectionRegion;
    using reference = SelectionRegion;
    using difference_type = ptrdiff_t;

    const_iterator() = default;
    const_iterator(const SelectionSet* set, ptrdiff_t index) : set(set), index(index) {}

    reference operator*() const { return (*set)[size_t(index)]; }
    reference operator[](ptrdiff_t n) const { return *(*this + n); }
    pointer operator->() const { return { **this }; }

    const_iterator& operator+=(ptrdiff_t n) { return *this = *this + n; }
    const_iterator& operator-=(ptrdiff_t n) { return *this += -n; }
    const_iterator& operator++() { return *this += 1; }
    const_iterator& operator--() { return *this -= 1; }
    const_iterator operator++(int) { return { set, index++ }; }
    const_iterator operator--(int) { return { set, index-- }; }
    const_iterator operator+(ptrdiff_t n) const { return { set, index + n }; }
    const_iterator operator-(ptrdiff_t n) const { return { set, index - n }; }
    friend const_iterator operator+(ptrdiff_t n, const_iterator position) { return position + n; }
    ptrdiff_t operator-(const_iterator other) const { return index - other.index; }
    auto operator<=>(const const_iterator&) const = default;

private:
    const SelectionSet* set = nullptr;
    ptrdiff_t index = 0;
};

inline SelectionSet::const_iterator SelectionSet::begin() const
{
    return { this, 0 };
}

inline SelectionSet::const_iterator SelectionSet::end() const
{
    return { this, ptrdiff_t(size()) };
}
