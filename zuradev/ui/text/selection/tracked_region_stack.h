#pragma once

#include "zuradev/ui/text/selection/tracked_points.h"

#include <memory>

struct RegexData;

// A compiled transform that its holders share, so that they need not know the library of regular expressions.
struct SharedTransform
{
    // Compares the transforms, not their addresses.
    bool operator==(const SharedTransform& other) const;

    std::shared_ptr<const RegexData> data;
};

// A mirror: a region whose text is that of the source, transformed.
struct DependentRegion
{
    bool operator==(const DependentRegion&) const = default;

    PointPair source;
    PointPair target;
    SharedTransform transform;
};

// The fields of the snippets that are being filled in, in the order in which the user visits them.
class TrackedRegionStack
{
public:
    // The regions that are selected together.
    struct FieldSet
    {
        bool operator==(const FieldSet&) const = default;

        // Null when there is none.
        const DependentRegion* mirrorThatStartsAt(int pointId) const;

        std::vector<PointPair> regions;
        std::vector<DependentRegion> mirrors; // sorted by their targets
    };

    // Both make the field sets up to that index, if they are missing.
    void add(size_t index, PointPair region);
    void add(size_t index, DependentRegion mirror);
    // The other's field sets take the place of the current one, and the first of them becomes current.
    void insertAtCurrentIndex(const TrackedRegionStack& other);
    // Leaves one empty field set.
    void clear() { *this = {}; }

    size_t size() const { return fieldSets.size(); }
    size_t currentIndex() const { return currentIndex_; }
    const FieldSet& current() const { return fieldSets[currentIndex_]; }
    const FieldSet& operator[](size_t index) const { return fieldSets[index]; }
    bool operator==(const TrackedRegionStack&) const = default;

    // The field set that is left loses its mirrors. Neither steps beyond the ends.
    void next();
    void prev();
    // Lets the fields of the current set, and no others, grow with what is typed at their ends.
    void recalculateGreedyPoints(TrackedPoints& points) const;

private:
    FieldSet& grownTo(size_t index);

    std::vector<FieldSet> fieldSets{ 1 };
    size_t currentIndex_ = 0;
};
