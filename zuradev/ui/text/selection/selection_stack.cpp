#include "zuradev/ui/text/selection/selection_stack.h"

SelectionStack::SelectionStack()
{
    current().add({ 0, 0 });
}

bool SelectionStack::operator==(const SelectionStack& other) const
{
    return begin == other.begin && end == other.end && current_ == other.current_ && entries == other.entries;
}

void SelectionStack::push()
{
    if (repeatsPrevious(current_))
        return;

    dropLater();
    entries[end] = current();
    current_ = end;
    end = inc(end);
    if (end == begin)
        dropOldest();
}

void SelectionStack::push(SelectionSet set)
{
    push();
    current() = std::move(set);
}

void SelectionStack::push(const SelectionStack& other)
{
    SelectionStack collapsed;
    collapsed.replay(other);
    replay(collapsed);
}

void SelectionStack::pop()
{
    if (!canUnpop() && repeatsPrevious(current_))
        remove(current_);
    if (canPop())
        current_ = dec(current_);
}

void SelectionStack::unpop()
{
    if (canUnpop())
        current_ = inc(current_);
}

void SelectionStack::clear()
{
    dropLater();
    while (canPop())
        dropOldest();
}

void SelectionStack::merge()
{
    if (!canPop())
        return;
    current().addAll(std::move(entries[dec(current_)]));
    remove(dec(current_));
}

void SelectionStack::conflate()
{
    if (!canPop())
        return;

    const SelectionSet& previous = entries[dec(current_)];
    SelectionSet conflated;
    for (size_t i = 0; i < current().size(); ++i)
        conflated.add(i < previous.size() ? current()[i].cover(previous[i]) : current()[i]);
    current() = std::move(conflated);
}

void SelectionStack::removeDuplicateSelectionRegions()
{
    for (int slot = begin; slot != end; slot = inc(slot))
        entries[slot].removeDuplicateSelectionRegions();

    for (int slot = begin; slot != end;)
    {
        if (repeatsPrevious(slot))
            remove(slot);
        else
            slot = inc(slot);
    }
}

void SelectionStack::charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint)
{
    for (int slot = begin; slot != end; slot = inc(slot))
        entries[slot].charactersInserted(position, count, stayIfAtInsertPoint, true);
}

void SelectionStack::charactersErased(SelectionRegion erased)
{
    for (int slot = begin; slot != end; slot = inc(slot))
        entries[slot].charactersErased(erased, true);
}

void SelectionStack::replay(const SelectionStack& other)
{
    current() = other.entries[other.begin];
    for (int slot = inc(other.begin); slot != other.end; slot = inc(slot))
        push(other.entries[slot]);
}

// Closes the ring over an entry. When that is the current one, the one before becomes current.
void SelectionStack::remove(int slot)
{
    for (end = dec(end);; slot = inc(slot))
    {
        if (slot == current_)
            current_ = dec(slot);
        if (slot == end)
            break;
        entries[slot] = std::move(entries[inc(slot)]);
    }
    entries[end] = {};
}

void SelectionStack::dropOldest()
{
    entries[begin] = {};
    begin = inc(begin);
}

void SelectionStack::dropLater()
{
    while (canUnpop())
        remove(dec(end));
}
