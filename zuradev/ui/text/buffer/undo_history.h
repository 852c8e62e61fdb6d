#pragma once

#include "zuradev/core/object_id.h"
#include "zuradev/ui/text/buffer/interned.h"
#include "zuradev/ui/text/selection/selection_region.h"

#include <memory>
#include <optional>
#include <span>
#include <vector>

class DetachedLines;
class TextBuffer;
struct FileState;
struct TransientState;
struct UndoAction;
struct UndoActionGroup;

// Undo groups, the next to be taken last.
using UndoStack = std::vector<std::unique_ptr<UndoActionGroup>>;

// A command string, and how often it ran in a row. No command is the empty text, 0 times.
struct CommandHistoryEntry
{
    bool operator==(const CommandHistoryEntry&) const = default;

    std::string command;
    int count = 0;
};

// The steps by which a buffer came to be as it is, and those that were undone. TextBuffer describes the operations.
//
// Every edit gives the text a new number, and undo gives it back the number that it had: two texts with one number are
// the same, and the buffer is as it was saved when it has the number of the saved text.
//
// The steps are numbered too, in the order in which they come onto the undo stack. A mark in the history is the number
// of the last step before it, and holds until that one is undone.
//
// A step that changes only the selection is undoable too. While there is something to redo it is merely parked on the
// undo stack, so that moving the caret after an undo does not cost the redo history.
class UndoHistory
{
public:
    enum class Change
    {
        None,
        Selection,
        Text,
    };

    explicit UndoHistory(TextBuffer& buffer);
    ~UndoHistory();

    // Recording. The outermost action ends with keepGroup or dropGroup, the others with leaveAction.
    void enterAction(const_substring command);
    unsigned actionDepth() const { return actionDepth_; }
    void recordInsertion(SelectionRegion region);
    void recordErasure(SelectionRegion region); // while the text is still there
    void recordErasure(SelectionRegion region, DetachedLines lines);
    void record(UndoAction action);
    void recordFileState(const FileState& before);
    Change openChange() const;
    void leaveAction() { --actionDepth_; }
    void keepGroup(bool leaveOpen);
    void dropGroup();
    void seal() { lastGroupOpen = false; }
    void clear();

    // These step over one group. The buffer must be writable, and no action open.
    Change stepBack();
    Change stepForward();
    void discardParked();
    int size() const { return int(undoStack.size() + redoStack.size()); }
    bool canStepBack() const { return !undoStack.empty(); }
    bool canStepForward() const { return !redoStack.empty(); }
    // Whether a step that way changes the text.
    bool canUndo() const { return leadsToAnotherText(undoStack); }
    bool canRedo() const { return leadsToAnotherText(redoStack); }
    bool lastChangeByUndo() const { return lastChangeByUndo_; }

    // The saved text.
    void markSaved();
    void forgetSavePoint() { savePoint = none; }
    bool isAtSavePoint() const { return text == savePoint; }
    // Another number each time, which no other buffer has.
    uint32_t lastSave() const { return lastSave_; }

    // Commands that have run.
    CommandHistoryEntry commandHistory(int index, bool modifyingOnly) const;
    void beginRecordMacro() { setMark(macroStart); }
    bool isRecordingMacro() const { return macroStart != none; }
    // Whether the open action is a step of the macro. That counts where it changes nothing, too: the macro may be
    // played where it does.
    bool isRecordingStep() const;
    std::vector<std::string> endRecordMacro();

    // Gluing.
    void markForGluing() { setMark(glueMark); }
    bool isMarkedForGluing() const { return glueMark != none; }
    void unmarkForGluing() { glueMark = none; }
    void glueMarked();

    // Predictions.
    void beginPredicting();
    bool isPredicting() const { return prediction.has_value(); }
    void commitPrediction();
    Change rollbackPrediction();

private:
    static constexpr int64_t none = -1;

    // The last group while an action adds to it, and what it was before.
    struct Reopened
    {
        std::unique_ptr<TransientState> changeBase;
        Interned command;
        int count;
    };
    // What a rollback returns to.
    struct Prediction
    {
        int64_t start; // a mark
        bool openAtPrediction;
        bool lastChangeByUndo;
        int64_t lastTravel;
        UndoStack redoStack;
    };

    std::unique_ptr<UndoActionGroup> makeGroup(Interned command, int64_t time) const;
    bool reopenLastGroup(const_substring command, int64_t now);
    void closeGroup(bool leaveOpen);
    void push(std::unique_ptr<UndoActionGroup> group);

    bool leadsToAnotherText(const UndoStack& stack) const;
    bool hasParked() const;
    Change travel(UndoStack& from, UndoStack& to);
    Change undoTop(UndoStack& to);
    void replayBackwards(UndoActionGroup& group);

    void setMark(int64_t& mark);
    int64_t lastStep() const;
    // The index of the first group after the mark.
    size_t indexAfter(int64_t mark) const;
    void dropMarksFrom(int64_t step);

    TextBuffer& buffer;
    NamePool commandStrings;
    UndoStack undoStack;
    UndoStack redoStack;

    std::unique_ptr<UndoActionGroup> openGroup; // while actionDepth_ is not 0
    std::optional<Reopened> reopened;
    unsigned actionDepth_ = 0;
    bool lastGroupOpen = false; // the next action may merge into it
    bool lastChangeByUndo_ = false;

    int64_t text = 0; // the numbers of the text, of the newest, and of the one before the open action
    int64_t newestText = 0;
    int64_t textAtEntry = 0;
    int64_t savePoint = 0;
    uint32_t lastSave_ = zevur::issueObjectId();

    int64_t stepsTaken = 0; // the number of the newest step
    int64_t lastTravel = 0; // and of the newest when something was last undone or redone: later ones may be parked
    int64_t macroStart = none;
    int64_t glueMark = none;
    std::optional<Prediction> prediction;
};
