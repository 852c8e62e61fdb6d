#include "zuradev/ui/text/buffer/undo_history.h"

#include "base/clock.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/undo_group.h"

#include <ranges>

UndoHistory::UndoHistory(TextBuffer& buffer) : buffer(buffer) {}
UndoHistory::~UndoHistory() = default;

void UndoHistory::enterAction(const_substring command)
{
    if (actionDepth_++ > 0)
        return;
    const int64_t now = time_now_milliseconds();
    textAtEntry = text;
    if (!reopenLastGroup(command, now))
        openGroup = makeGroup(commandStrings.intern(command), now);
}

void UndoHistory::recordInsertion(SelectionRegion region)
{
    record({ UndoAction::Insert, region });
}

void UndoHistory::recordErasure(SelectionRegion region)
{
    // What is too long for one record counts as erased in pieces, from its end.
    while (!region.empty())
    {
        const SelectionRegion piece(std::max(region.a, region.b - CompactCharacterBuffer::maxLength), region.b);
        record({ UndoAction::Erase, piece, CompactCharacterBuffer(buffer.substr(piece)) });
        region.b = piece.a;
    }
}

void UndoHistory::recordErasure(SelectionRegion region, DetachedLines lines)
{
    openGroup->lines.push_back(std::move(lines));
    record({ UndoAction::TakeLines, region });
}

void UndoHistory::record(UndoAction action)
{
    openGroup->add(std::move(action));
    text = ++newestText;
}

void UndoHistory::recordFileState(const FileState& before)
{
    openGroup->fileBefore = before;
}

UndoHistory::Change UndoHistory::openChange() const
{
    if (text != textAtEntry)
        return Change::Text;
    const TransientState& changeBase = reopened ? *reopened->changeBase : openGroup->before;
    return changeBase == TransientState(buffer) ? Change::None : Change::Selection;
}

void UndoHistory::keepGroup(bool leaveOpen)
{
    openGroup->textAfter = text;
    const bool isModifying = openGroup->isModifying();
    // Only typing is predicted. What comes on top of it must not be taken back with it.
    if (isModifying && !isTyping(openGroup->command.str()))
        commitPrediction();
    if (openGroup->fileBefore)
        openGroup->redoableBefore = std::move(redoStack);
    if (isModifying)
        redoStack.clear();
    push(std::move(openGroup));
    // An edit that merged with the saved text would hide it from undo.
    closeGroup(leaveOpen && !(isModifying && isAtSavePoint()));
}

void UndoHistory::dropGroup()
{
    if (!reopened)
        return closeGroup(false);
    openGroup->command = reopened->command;
    openGroup->count = reopened->count;
    push(std::move(openGroup));
    closeGroup(false);
}

void UndoHistory::clear()
{
    undoStack.clear();
    redoStack.clear();
    prediction.reset();
    lastChangeByUndo_ = lastGroupOpen = false;
    textAtEntry = text;
    markSaved();

    // What is under way goes on from the empty history.
    if (openGroup)
        openGroup = makeGroup(openGroup->command, openGroup->time);
    reopened.reset();
}

UndoHistory::Change UndoHistory::stepBack()
{
    if (hasParked())
        redoStack.clear();
    return undoStack.empty() ? Change::Selection : undoTop(redoStack);
}

UndoHistory::Change UndoHistory::stepForward()
{
    discardParked();
    return redoStack.empty() ? Change::Selection : travel(redoStack, undoStack);
}

void UndoHistory::discardParked()
{
    while (hasParked())
    {
        undoStack.pop_back();
        seal();
    }
}

void UndoHistory::markSaved()
{
    savePoint = text;
    lastSave_ = zevur::issueObjectId();
    seal();
}

CommandHistoryEntry UndoHistory::commandHistory(int index, bool modifyingOnly) const
{
    const bool forward = index > 0;
    const UndoStack& stack = forward ? redoStack : undoStack;
    int64_t toPass = forward ? index - 1 : -int64_t(index);
    for (auto group = stack.rbegin(); group != stack.rend(); ++group)
        if ((!modifyingOnly || (*group)->isModifying()) && toPass-- == 0)
            return { (*group)->command.str(), (*group)->count };
    return {};
}

bool UndoHistory::isRecordingStep() const
{
    return isRecordingMacro() && !openGroup->command.str().empty();
}

std::vector<std::string> UndoHistory::endRecordMacro()
{
    seal();
    std::vector<std::string> commands;
    if (isRecordingMacro())
        for (size_t i = indexAfter(macroStart); i < undoStack.size(); ++i)
            if (const UndoActionGroup& group = *undoStack[i]; !group.command.str().empty())
                commands.insert(commands.end(), size_t(group.count), group.command.str());
    macroStart = none;
    return commands;
}

void UndoHistory::glueMarked()
{
    seal();
    if (!isMarkedForGluing())
        return;
    if (hasParked())
        redoStack.clear();

    const std::span<std::unique_ptr<UndoActionGroup>> made =
        std::span(undoStack).subspan(indexAfter(std::exchange(glueMark, none)));
    if (made.empty() || (made.size() == 1 && made.front()->count == 1))
        return;
    dropMarksFrom(made.front()->number);
    UndoActionGroup& glued = *made.front();
    glued.command = commandStrings.intern(sequenceCommand(made));
    glued.count = 1;
    glued.time = UndoActionGroup::longAgo;
    for (std::unique_ptr<UndoActionGroup>& group : made.subspan(1))
        glued.append(std::move(*group));
    undoStack.resize(undoStack.size() - made.size() + 1);
}

void UndoHistory::beginPredicting()
{
    commitPrediction();
    prediction = { lastStep(), lastGroupOpen, lastChangeByUndo_, lastTravel, std::exchange(redoStack, {}) };
    seal();
}

void UndoHistory::commitPrediction()
{
    const std::optional<Prediction> ended = std::exchange(prediction, std::nullopt);
    // A mark that was set meanwhile stays between the groups where it is.
    if (!ended || !ended->openAtPrediction || std::max(macroStart, glueMark) >= ended->start)
        return;

    const size_t first = indexAfter(ended->start);
    if (first == 0 || first == undoStack.size())
        return;
    UndoActionGroup &previous = *undoStack[first - 1], &predicted = *undoStack[first];
    if (!canExtendGroup(previous, predicted.command.str(), predicted.count, commandStrings, predicted.time))
        return;
    previous.append(std::move(predicted));
    undoStack.erase(undoStack.begin() + ptrdiff_t(first));
}

UndoHistory::Change UndoHistory::rollbackPrediction()
{
    std::optional<Prediction> ended = std::exchange(prediction, std::nullopt);
    Change change = Change::None;
    for (UndoStack undone; ended && lastStep() > ended->start;)
        change = std::max(change, undoTop(undone));
    if (!ended)
        return change;

    redoStack = std::move(ended->redoStack);
    lastTravel = ended->lastTravel;
    lastChangeByUndo_ = ended->lastChangeByUndo;
    lastGroupOpen = ended->openAtPrediction;
    return change;
}

std::unique_ptr<UndoActionGroup> UndoHistory::makeGroup(Interned command, int64_t time) const
{
    return std::unique_ptr<UndoActionGroup>(
        new UndoActionGroup{ .before = TransientState(buffer), .command = command, .time = time, .textBefore = text });
}

bool UndoHistory::reopenLastGroup(const_substring command, int64_t now)
{
    if (!lastGroupOpen || undoStack.empty())
        return false;

    UndoActionGroup& last = *undoStack.back();
    Reopened before{ nullptr, last.command, last.count };
    if (!canExtendGroup(last, command, 1, commandStrings, now))
        return false;
    before.changeBase = std::make_unique<TransientState>(buffer);
    reopened = std::move(before);
    openGroup = std::move(undoStack.back());
    undoStack.pop_back();
    return true;
}

void UndoHistory::closeGroup(bool leaveOpen)
{
    openGroup.reset();
    reopened.reset();
    actionDepth_ = 0;
    lastGroupOpen = leaveOpen;
    lastChangeByUndo_ = false;
}

void UndoHistory::push(std::unique_ptr<UndoActionGroup> group)
{
    group->number = ++stepsTaken;
    undoStack.push_back(std::move(group));
}

// No two texts share a number, so only steps that leave the text alone lead from one to itself.
bool UndoHistory::leadsToAnotherText(const UndoStack& stack) const
{
    return !stack.empty() && stack.front()->textBefore != text;
}

bool UndoHistory::hasParked() const
{
    return !redoStack.empty() && lastStep() > lastTravel;
}

UndoHistory::Change UndoHistory::undoTop(UndoStack& to)
{
    dropMarksFrom(lastStep());
    return travel(undoStack, to);
}

// The edits that undo a group are recorded like any others, which gives the group that redoes it.
UndoHistory::Change UndoHistory::travel(UndoStack& from, UndoStack& to)
{
    const std::unique_ptr<UndoActionGroup> group = std::move(from.back());
    from.pop_back();

    actionDepth_ = 1;
    openGroup = makeGroup(group->command, UndoActionGroup::longAgo);
    replayBackwards(*group);
    text = openGroup->textAfter = group->textBefore;
    openGroup->number = lastTravel = ++stepsTaken;
    to.push_back(std::move(openGroup));
    // Whoever has gone on typing after the reload is to have that again.
    const auto isOwnEdit = [](const auto& undone) { return undone->isModifying() && !undone->isReload(); };
    if (leadsToAnotherText(group->redoableBefore) && std::ranges::none_of(to, isOwnEdit))
    {
        to = std::move(group->redoableBefore);
        if (BufferSource* const source = buffer.source())
            source->forgetRead(); // which no redo brings back
    }
    actionDepth_ = 0;
    seal();
    lastChangeByUndo_ |= group->isModifying();
    return group->isModifying() ? Change::Text : Change::Selection;
}

void UndoHistory::replayBackwards(UndoActionGroup& group)
{
    buffer.storage().beginEdits();
    // Each piece makes room for one of the new group.
    for (; !group.actions.empty(); group.actions.pop_back())
        for (const UndoAction& action : group.actions.back() | std::views::reverse)
            switch (action.type)
            {
            case UndoAction::Insert: buffer.eraseCharacters(action.region()); break;
            case UndoAction::Erase: buffer.insertCharacters(action.begin, action.text.str(), true); break;
            case UndoAction::TakeLines:
                buffer.returnLines(action.begin, std::move(group.lines.back()));
                group.lines.pop_back();
            }
    buffer.storage().endEdits();

    if (group.fileBefore)
        openGroup->fileBefore = buffer.exchangeFileState(*group.fileBefore);
    group.before.restore(buffer);
}

void UndoHistory::setMark(int64_t& mark)
{
    seal();
    mark = lastStep();
}

int64_t UndoHistory::lastStep() const
{
    return undoStack.empty() ? 0 : undoStack.back()->number;
}

size_t UndoHistory::indexAfter(int64_t mark) const
{
    const auto isBefore = [mark](const auto& group) { return group->number <= mark; };
    return size_t(std::ranges::partition_point(undoStack, isBefore) - undoStack.begin());
}

// The step is being undone, or joined with later ones.
void UndoHistory::dropMarksFrom(int64_t step)
{
    for (int64_t* mark : { &macroStart, &glueMark })
        if (*mark >= step)
            *mark = none;
    if (prediction && prediction->start >= step)
        prediction.reset();
}
