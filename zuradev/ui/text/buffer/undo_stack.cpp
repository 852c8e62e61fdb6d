#include "zuradev/ui/text/buffer/undo_stack.h"

#include "zuradev/ui/text/buffer/undo_group.h"

UndoStack::UndoStack() = default;
UndoStack::~UndoStack() = default;

UndoStack::UndoStack(UndoStack&& other) noexcept
    : groups(std::move(other.groups)), modifyingGroups(std::exchange(other.modifyingGroups, 0))
{}

UndoStack& UndoStack::operator=(UndoStack other) noexcept
{
    groups.swap(other.groups);
    modifyingGroups = other.modifyingGroups;
    return *this;
}

void UndoStack::push_back(Group group)
{
    modifyingGroups += group->isModifying();
    groups.push_back(std::move(group));
}

void UndoStack::appendAndTakeOwnership(UndoStack other)
{
    for (Group& group : other.groups)
        push_back(std::move(group));
}

UndoStack::Group UndoStack::pop_back()
{
    Group group = std::move(groups.back());
    groups.pop_back();
    modifyingGroups -= group->isModifying();
    return group;
}

UndoStack UndoStack::splitOff(int index)
{
    UndoStack top;
    while (size() > index)
        top.push_back(pop_back());
    std::ranges::reverse(top.groups);
    return top;
}
