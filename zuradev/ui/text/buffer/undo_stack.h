#pragma once

#include <memory>
#include <span>
#include <vector>

struct UndoActionGroup;

// Undo groups, the oldest first, and the number of those that changed text. A group changes only while it is off it.
class UndoStack
{
public:
    using Group = std::unique_ptr<UndoActionGroup>;

    UndoStack();
    UndoStack(UndoStack&& other) noexcept;
    UndoStack& operator=(UndoStack other) noexcept;
    ~UndoStack();

    void push_back(Group group);
    void appendAndTakeOwnership(UndoStack other);
    Group pop_back();
    // Takes off the groups from that index on.
    UndoStack splitOff(int index);
    void clear() { *this = {}; }

    int size() const { return int(groups.size()); }
    bool empty() const { return groups.empty(); }
    const UndoActionGroup& back() const { return *groups.back(); }
    const UndoActionGroup& operator[](int index) const { return *groups[index]; }
    std::span<const Group> all() const { return groups; }
    int numModifyingGroups() const { return modifyingGroups; }
    bool hasModifyingGroups() const { return modifyingGroups != 0; }

private:
    std::vector<Group> groups;
    int modifyingGroups = 0;
};
