#pragma once

#include "zuradev/ui/text/buffer/interned.h"
#include "zuradev/ui/text/buffer/undo_stack.h"
#include "zuradev/ui/text/selection/selection_region.h"

#include <optional>

class TextBuffer;
struct TransientState;

// A command string, and how often it ran in a row. No command is the empty text, 0 times.
struct CommandHistoryEntry
{
    bool operator==(const CommandHistoryEntry&) const = default;

    std::string command;
    int count = 0;
};

// The steps by which a buffer came to be as it is, and those that were undone. TextBuffer describes the operations.
//
// A step that changes only the selection is undoable too. While there is something to redo it is parked on a third
// stack, so that moving the caret after an undo does not cost the redo history.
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
    Change openChange() const;
    void leaveAction() { --actionDepth_; }
    void keepGroup(bool leaveOpen);
    void dropGroup();
    void seal() { lastGroupOpen = false; }
    void clear();

    // One group back or forth. The buffer is writable, and no action is open.
    Change stepBack();
    Change stepForward();
    void discardTransientUndoStack();
    const UndoStack& undoStack() const { return undoStack_; }
    const UndoStack& transientStack() const { return transientStack_; }
    const UndoStack& redoStack() const { return redoStack_; }
    bool lastChangeByUndo() const { return lastChangeByUndo_; }

    // The saved text.
    void markSaved();
    void forgetSavePoint();
    bool isAtSavePoint() const;

    // Commands that have run.
    CommandHistoryEntry commandHistory(int index, bool modifyingOnly) const;
    void beginRecordMacro();
    bool isRecordingMacro() const { return macroStart != none; }
    std::vector<std::string> endRecordMacro();

    // Gluing.
    void markForGluing();
    bool isMarkedForGluing() const { return glueMark != none; }
    void unmarkForGluing() { glueMark = none; }
    void glueMarked();

    // Predictions.
    void beginPredicting();
    bool isPredicting() const { return prediction.has_value(); }
    void commitPrediction();
    void rollbackPrediction();

private:
    static constexpr int none = -1;

    // The last group while an action adds to it, and what it was before.
    struct Reopened
    {
        std::unique_ptr<TransientState> changeBase;
        Interned command;
        int count;
        size_t actions;
    };
    // What a rollback returns to.
    struct Prediction
    {
        int predictionStart;
        int parkedGroups;
        bool openAtPrediction;
        int savePoint;
        UndoStack redoStack;
    };

    // The groups that are done: the undo stack, and the parked ones on top of it.
    int depth() const { return undoStack_.size() + transientStack_.size(); }
    const UndoActionGroup& doneGroup(int index) const;

    bool reopenLastGroup(const_substring command, int64_t now);
    void closeGroup(bool leaveOpen);
    void commitTransientUndoStack();
    Change executeUndoActionStackTop(UndoStack& from, UndoStack& to);
    void executeUndoActionGroup(const UndoActionGroup& group);
    void dropMarksAbove(int index);
    UndoStack::Group popJoined(int index);
    void mergeFirstPredicted(int start);

    TextBuffer& buffer;
    NamePool commandStrings;
    UndoStack undoStack_;
    UndoStack transientStack_;
    UndoStack redoStack_;

    UndoStack::Group openGroup; // while actionDepth_ is not 0
    std::optional<Reopened> reopened;
    unsigned actionDepth_ = 0;
    bool lastGroupOpen = false; // the next action may merge into it
    bool lastChangeByUndo_ = false;

    int savePoint = 0;                  // the number of modifying groups that were done at the last save, or none
    std::optional<size_t> savedActions; // of the open group, when the save came in the middle of it
    int macroStart = none;              // these two count the groups that were done
    int glueMark = none;
    std::optional<Prediction> prediction;
};
