#include "zuradev/ui/text/buffer/undo_history.h"

#include "base/clock.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/undo_group.h"

namespace
{

UndoStack::Group makeGroup(const TextBuffer& buffer, Interned command, int64_t time)
{
    return UndoStack::Group(new UndoActionGroup{ TransientState(buffer), command, time });
}

} // namespace

UndoHistory::UndoHistory(TextBuffer& buffer) : buffer(buffer) {}
UndoHistory::~UndoHistory() = default;

void UndoHistory::enterAction(const_substring command)
{
    if (actionDepth_++ > 0)
        return;
    const int64_t now = time_now_milliseconds();
    if (!reopenLastGroup(command, now))
        openGroup = makeGroup(buffer, commandStrings.intern(command), now);
}

void UndoHistory::recordInsertion(SelectionRegion region)
{
    openGroup->actions.push_back({ UndoAction::Insert, region, {} });
}

void UndoHistory::recordErasure(SelectionRegion region)
{
    // What is too long for one record counts as erased in pieces, from its end.
    while (!region.empty())
    {
        const SelectionRegion piece(std::max(region.a, region.b - CompactCharacterBuffer::maxLength), region.b);
        openGroup->actions.push_back({ UndoAction::Erase, piece, CompactCharacterBuffer(buffer.substr(piece)) });
        region.b = piece.a;
    }
}

UndoHistory::Change UndoHistory::openChange() const
{
    if (openGroup->actions.size() > (reopened ? reopened->actions : 0))
        return Change::Text;
    const TransientState& changeBase = reopened ? *reopened->changeBase : openGroup->before;
    return changeBase == TransientState(buffer) ? Change::None : Change::Selection;
}

void UndoHistory::keepGroup(bool leaveOpen)
{
    // The saved text lay in the redo history, which this change ends.
    if (openGroup->isModifying() && undoStack_.numModifyingGroups() < savePoint)
        savePoint = none;

    const bool holdsSavedText = savedActions == openGroup->actions.size();
    if (!openGroup->isModifying() && !redoStack_.empty())
    {
        transientStack_.push_back(std::move(openGroup));
    }
    else
    {
        commitTransientUndoStack();
        undoStack_.push_back(std::move(openGroup));
    }
    if (holdsSavedText)
        savePoint = undoStack_.numModifyingGroups();
    closeGroup(leaveOpen && !savedActions);
}

void UndoHistory::dropGroup()
{
    if (!reopened)
        return closeGroup(false);
    openGroup->command = reopened->command;
    openGroup->count = reopened->count;
    keepGroup(false);
}

void UndoHistory::clear()
{
    undoStack_.clear();
    transientStack_.clear();
    redoStack_.clear();
    savePoint = 0;
    savedActions.reset();
    lastChangeByUndo_ = lastGroupOpen = false;

    // What is under way goes on from the empty history.
    if (openGroup)
        openGroup = makeGroup(buffer, openGroup->command, openGroup->time);
    reopened.reset();
    macroStart = std::min(macroStart, 0);
    glueMark = std::min(glueMark, 0);
    if (prediction)
        prediction = Prediction{};
}

UndoHistory::Change UndoHistory::stepBack()
{
    if (!transientStack_.empty())
        commitTransientUndoStack();
    const Change change = executeUndoActionStackTop(undoStack_, redoStack_);
    dropMarksAbove(undoStack_.size());
    return change;
}

UndoHistory::Change UndoHistory::stepForward()
{
    discardTransientUndoStack();
    return executeUndoActionStackTop(redoStack_, undoStack_);
}

void UndoHistory::discardTransientUndoStack()
{
    if (transientStack_.empty())
        return;
    transientStack_.clear();
    seal();
    macroStart = std::min(macroStart, depth());
    glueMark = std::min(glueMark, depth());
}

void UndoHistory::markSaved()
{
    forgetSavePoint();
    seal();
    if (openGroup && openGroup->isModifying())
        savedActions = openGroup->actions.size();
    else
        savePoint = undoStack_.numModifyingGroups();
}

void UndoHistory::forgetSavePoint()
{
    savePoint = none;
    savedActions.reset();
    if (prediction)
        prediction->savePoint = none;
}

bool UndoHistory::isAtSavePoint() const
{
    if (openGroup && openGroup->isModifying())
        return savedActions == openGroup->actions.size();
    return undoStack_.numModifyingGroups() == savePoint;
}

CommandHistoryEntry UndoHistory::commandHistory(int index, bool modifyingOnly) const
{
    const bool forward = index > 0;
    int64_t toPass = forward ? index - 1 : -int64_t(index);
    for (int i = forward ? redoStack_.size() : depth(); i-- > 0;)
    {
        const UndoActionGroup& group = forward ? redoStack_[i] : doneGroup(i);
        if ((!modifyingOnly || group.isModifying()) && toPass-- == 0)
            return { group.command.str(), group.count };
    }
    return {};
}

void UndoHistory::beginRecordMacro()
{
    seal();
    macroStart = depth();
}

std::vector<std::string> UndoHistory::endRecordMacro()
{
    seal();
    std::vector<std::string> commands;
    for (int i = isRecordingMacro() ? macroStart : depth(); i < depth(); ++i)
        if (const UndoActionGroup& group = doneGroup(i); !group.command.str().empty())
            commands.insert(commands.end(), size_t(group.count), group.command.str());
    macroStart = none;
    return commands;
}

void UndoHistory::markForGluing()
{
    seal();
    glueMark = depth();
}

void UndoHistory::glueMarked()
{
    seal();
    const int mark = std::exchange(glueMark, none);
    if (mark == none)
        return;
    if (!transientStack_.empty())
        commitTransientUndoStack();
    dropMarksAbove(mark);

    const int groups = undoStack_.size() - mark;
    if (groups <= 0 || (groups == 1 && undoStack_.back().count == 1))
        return;
    const Interned command = commandStrings.intern(sequenceCommand(undoStack_.all().subspan(size_t(mark))));
    UndoStack::Group glued = popJoined(mark);
    glued->command = command;
    glued->count = 1;
    glued->time = UndoActionGroup::longAgo;
    undoStack_.push_back(std::move(glued));
}

void UndoHistory::beginPredicting()
{
    prediction = { depth(), transientStack_.size(), lastGroupOpen, savePoint, std::move(redoStack_) };
    commitTransientUndoStack();
    seal();
}

void UndoHistory::commitPrediction()
{
    const std::optional<Prediction> ended = std::exchange(prediction, std::nullopt);
    if (!ended || !ended->openAtPrediction)
        return;
    // A mark that was set meanwhile stays between the groups where it is.
    const int start = ended->predictionStart;
    if (start >= 1 && undoStack_.size() > start && std::max(macroStart, glueMark) < start)
        mergeFirstPredicted(start);
}

void UndoHistory::rollbackPrediction()
{
    std::optional<Prediction> ended = std::exchange(prediction, std::nullopt);
    if (!ended)
        return;

    discardTransientUndoStack();
    UndoStack undone;
    while (undoStack_.size() > ended->predictionStart)
        executeUndoActionStackTop(undoStack_, undone);
    dropMarksAbove(undoStack_.size());

    transientStack_ = undoStack_.splitOff(ended->predictionStart - ended->parkedGroups);
    redoStack_ = std::move(ended->redoStack);
    savePoint = ended->savePoint;
}

const UndoActionGroup& UndoHistory::doneGroup(int index) const
{
    return index < undoStack_.size() ? undoStack_[index] : transientStack_[index - undoStack_.size()];
}

bool UndoHistory::reopenLastGroup(const_substring command, int64_t now)
{
    UndoStack& stack = transientStack_.empty() ? undoStack_ : transientStack_;
    if (!lastGroupOpen || stack.empty())
        return false;

    UndoStack::Group group = stack.pop_back();
    Reopened before{ nullptr, group->command, group->count, group->actions.size() };
    if (!canExtendGroup(*group, command, 1, commandStrings, now))
    {
        stack.push_back(std::move(group));
        return false;
    }
    before.changeBase = std::make_unique<TransientState>(buffer);
    reopened = std::move(before);
    openGroup = std::move(group);
    return true;
}

void UndoHistory::closeGroup(bool leaveOpen)
{
    openGroup.reset();
    reopened.reset();
    savedActions.reset();
    actionDepth_ = 0;
    lastGroupOpen = leaveOpen;
    lastChangeByUndo_ = false;
}

void UndoHistory::commitTransientUndoStack()
{
    undoStack_.appendAndTakeOwnership(std::move(transientStack_));
    redoStack_.clear();
}

// The edits that undo a group are recorded like any others, which gives the group that redoes it.
UndoHistory::Change UndoHistory::executeUndoActionStackTop(UndoStack& from, UndoStack& to)
{
    if (from.empty())
        return Change::Selection;

    const UndoStack::Group group = from.pop_back();
    actionDepth_ = 1;
    openGroup = makeGroup(buffer, group->command, UndoActionGroup::longAgo);
    buffer.storage().beginEdits();
    executeUndoActionGroup(*group);
    buffer.storage().endEdits();
    to.push_back(std::move(openGroup));
    actionDepth_ = 0;
    seal();
    return group->isModifying() ? Change::Text : Change::Selection;
}

void UndoHistory::executeUndoActionGroup(const UndoActionGroup& group)
{
    lastChangeByUndo_ |= group.isModifying();
    openGroup->actions.reserve(group.actions.size());
    for (auto action = group.actions.rbegin(); action != group.actions.rend(); ++action)
    {
        // An empty insertion is its own inverse: the save point relies on a modifying group staying one.
        if (action->type == UndoAction::Insert && !action->region.empty())
            buffer.eraseCharacters(action->region);
        else
            buffer.insertCharacters(action->region.a, action->text.str(), true);
    }
    group.before.restore(buffer);
}

void UndoHistory::dropMarksAbove(int index)
{
    for (int* mark : { &macroStart, &glueMark })
        if (*mark > index)
            *mark = none;
    if (prediction && prediction->predictionStart > index)
        prediction.reset();
}

// Takes the groups from that index on off the undo stack, and answers the first with the actions of them all.
// The caller puts it back.
UndoStack::Group UndoHistory::popJoined(int index)
{
    const int top = undoStack_.numModifyingGroups();
    const UndoStack later = undoStack_.splitOff(index + 1);
    UndoStack::Group joined = undoStack_.pop_back();
    for (const UndoStack::Group& group : later.all())
        std::ranges::move(group->actions, std::back_inserter(joined->actions));

    const int below = undoStack_.numModifyingGroups();
    if (savePoint >= top)
        savePoint += below + joined->isModifying() - top;
    else if (savePoint > below)
        savePoint = none;
    return joined;
}

void UndoHistory::mergeFirstPredicted(int start)
{
    UndoStack later = undoStack_.splitOff(start + 1);
    UndoStack::Group first = undoStack_.pop_back();
    UndoStack::Group previous = undoStack_.pop_back();
    const bool merges = canExtendGroup(*previous, first->command.str(), first->count, commandStrings, first->time);
    undoStack_.push_back(std::move(previous));
    undoStack_.push_back(std::move(first));
    if (merges)
        undoStack_.push_back(popJoined(start - 1));
    undoStack_.appendAndTakeOwnership(std::move(later));
}
