#pragma once

#include "zuradev/ui/text/selection/tracked_region_stack.h"

class TextBuffer;

// A region of a buffer that is kept equal to another one, transformed: the mirror of a snippet's field.
struct DependentText
{
    bool operator==(const DependentText& other) const;
    void shift(int64_t by);
    // The ends of the source and the target together.
    int64_t begin() const { return std::min(source.begin(), target.begin()); }
    int64_t end() const { return std::max(source.end(), target.end()); }

    SelectionRegion source;
    SelectionRegion target;
    SharedTransform transform;
    bool targetBefore; // decides who gets what is typed where an empty target touches its source
    bool dirty = true;
};

// The dependent texts of one buffer.
class DependentTexts
{
public:
    using List = ShiftingList<DependentText>;

    const List& all() const { return texts; }
    void replaceAll(List list);
    void add(DependentText text);
    void clear() { replaceAll({}); }

    // To be called before every edit, with the region to be erased or the place of the insertion. A text whose source
    // it touches becomes dirty, and one whose target it changes is dropped.
    void notifyDependentErase(SelectionRegion region);
    void notifyDependentInsert(int64_t position) { notifyDependentErase({ position, position }); }
    // Follows an insertion or, with a negative delta, an erasure.
    void dependentTextAdjust(int64_t position, int64_t delta);
    // Rewrites the dirty targets, inside the buffer's open action.
    void dependentTextRecalculateDirty(TextBuffer& buffer);
    bool recalculating() const { return recalculatingDependents; }

private:
    size_t gatherNear(SelectionRegion region);
    bool isSorted(size_t first, size_t last) const;
    void rewrite(TextBuffer& buffer, size_t index);

    List texts;
    bool mayBeUnsorted = false; // by their beginnings or by their ends, which a search would take for granted
    bool recalculatingDependents = false;
};

// Follows an insertion such that the region takes in what is inserted at either of its ends.
void eagerCharactersInserted(int64_t position, int64_t count, SelectionRegion& region);
