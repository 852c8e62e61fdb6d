#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <ranges>
#include <utility>
#include <vector>

// Records of places in a text, in text order. They lie on both sides of a gap at the last edit, and those behind it
// move together, so that a run of edits through a document takes linear time.
//
// An item has shift(int64_t), which moves all its places.
template <class Item>
class ShiftingList
{
public:
    size_t size() const { return head_.size() + tail_.size(); }
    bool empty() const { return size() == 0; }
    Item operator[](size_t index) const { return moved(stored(index), shiftOf(index)); }
    bool operator==(const ShiftingList& other) const
    {
        const auto isEqual = [&](size_t index) { return (*this)[index] == other[index]; };
        return size() == other.size() && std::ranges::all_of(std::views::iota(size_t(0), size()), isEqual);
    }

    // One place of an item, which the function or member reads.
    template <class Place>
    int64_t place(size_t index, Place read) const
    {
        return std::invoke(read, stored(index)) + shiftOf(index);
    }
    // How many items have that place before the limit. These must be the first ones.
    template <class Place>
    size_t countBefore(int64_t limit, Place read) const
    {
        const auto isBefore = [&](size_t index) { return place(index, read) < limit; };
        return *std::ranges::partition_point(std::views::iota(size_t(0), size()), isBefore);
    }

    // All three answer the items before the gap, which may be changed, added to and removed. headUpTo and all first
    // move the gap: to the index, and to the end.
    std::vector<Item>& headUpTo(size_t index)
    {
        for (; head_.size() > index; head_.pop_back())
            tail_.push_back(moved(std::move(head_.back()), -tailShift));
        for (; head_.size() < index; tail_.pop_back())
            head_.push_back(moved(std::move(tail_.back()), tailShift));
        return head_;
    }
    std::vector<Item>& head() { return head_; }
    std::vector<Item>& all() { return headUpTo(size()); }
    // Moves all behind the gap.
    void shiftTail(int64_t by) { tailShift += by; }

private:
    const Item& stored(size_t index) const { return index < head_.size() ? head_[index] : tail_[size() - 1 - index]; }
    int64_t shiftOf(size_t index) const { return index < head_.size() ? 0 : tailShift; }
    static Item moved(Item item, int64_t by)
    {
        item.shift(by);
        return item;
    }

    std::vector<Item> head_;
    std::vector<Item> tail_; // last first, and still to be moved by tailShift
    int64_t tailShift = 0;
};
