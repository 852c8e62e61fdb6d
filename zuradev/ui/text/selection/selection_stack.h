#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

#include <array>

// The selection of a view with a short history: entries before the current one are earlier selections, those after it
// were stepped back from. It starts with a caret at 0, and forgets the oldest of more than 15 entries.
class SelectionStack
{
public:
    SelectionStack();

    const SelectionSet& current() const { return entries[current_]; }
    SelectionSet& current() { return entries[current_]; }
    int size() const { return (end - begin + slots) % slots; }
    bool operator==(const SelectionStack& other) const;

    // Keeps the current selection and goes on with a copy, unless the entry before already equals it.
    void push();
    // Keeps the current selection in the same way, and goes on with this set.
    void push(SelectionSet set);
    // Puts the other's history in the place of the current entry.
    void push(const SelectionStack& other);

    bool canPop() const { return current_ != begin; }
    bool canUnpop() const { return inc(current_) != end; }
    // Steps back; a copy that was pushed and never changed does not count as a step.
    void pop();
    void unpop();

    // Forgets all but the current entry.
    void clear();
    // Moves the regions of the entry before into the current one.
    void merge();
    // Stretches each current region over the one with the same index in the entry before.
    void conflate();
    // Removes the duplicates within every entry, and then the entries that equal the one before.
    void removeDuplicateSelectionRegions();

    // Every entry follows an edit of the text, and forgets its xpos.
    void charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint);
    void charactersErased(SelectionRegion erased);

private:
    static constexpr int slots = 16; // one always parts the newest entry from the oldest

    static int inc(int slot) { return (slot + 1) % slots; }
    static int dec(int slot) { return (slot + slots - 1) % slots; }

    bool repeatsPrevious(int slot) const { return slot != begin && entries[slot] == entries[dec(slot)]; }
    void replay(const SelectionStack& other);
    void remove(int slot);
    void dropOldest();
    void dropLater();

    int begin = 0;
    int end = 1;
    int current_ = 0;
    std::array<SelectionSet, slots> entries; // a ring, empty outside begin..end
};
