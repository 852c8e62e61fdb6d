#pragma once

#include "base/callback_list.h"
#include "base/ref_counted.h"
#include "zuradev/ui/text/buffer/aux_selection.h"
#include "zuradev/ui/text/buffer/visible_matches.h"
#include "zuradev/ui/text/selection/fold_data.h"
#include "zuradev/ui/text/selection/selection_stack.h"
#include "zuradev/ui/text/selection/tracked_region_stack.h"

class TextBuffer;
struct TextChange;

// All that a view selects or marks in its buffer, following every edit. Two views may share one.
class TextBufferSelection : public ref_counted
{
public:
    // What undo brings back.
    struct SelectionState
    {
        bool operator==(const SelectionState&) const = default;

        uint64_t selection; // the serial number of the one that it was taken from
        SelectionStack stack;
        TrackedPoints trackedPoints;
        TrackedRegionStack trackedRegions;
        SelectionSet protectedRegions;
        AuxSelections auxSelections;
    };

    ~TextBufferSelection() override;
    TextBuffer& buffer() const { return *buffer_; }

    // The selection. Whatever is called "mutable" first ends the merging of typing into one undo group.
    const SelectionSet& selectionSet() const { return stack.current(); }
    const SelectionStack& selectionStack() const { return stack; }
    SelectionSet& autoSelectionSet() { return stack.current(); }
    SelectionSet& mutableSelectionSet() { return mutableSelectionStack().current(); }
    SelectionStack& mutableSelectionStack();

    // The fields of a snippet, and its area. The snippet ends when a caret leaves that.
    const TrackedPoints& trackedPoints() const { return trackedPoints_; }
    const TrackedRegionStack& trackedRegionStack() const { return trackedRegions; }
    const SelectionSet& protectedRegions() const { return protectedRegions_; }
    TrackedPoints& mutableTrackedPoints();
    TrackedRegionStack& mutableTrackedRegionStack();
    void addProtectedRegions(const SelectionSet& regions) { protectedRegions_.addAll(regions); }
    // Selects the current field set, and has the buffer keep up its mirrors.
    void applyCurrentTrackedRegions();
    void checkForOutsideProtectedRegions();
    // Ends the snippet.
    void clearProtectedRegions();

    // Named regions, for callers who have the name as text.
    const AuxSelection* findAuxSelection(const_substring name) const; // null for a missing set
    AuxSelection& auxSelection(const_substring name);                 // makes a missing set
    void eraseAuxSelection(const_substring name);
    void addAuxDataCallback(const void* tag, std::function<void()> f) { auxDataCallbacks.add(tag, std::move(f)); }
    void clearCallbacksByTag(const void* tag) { auxDataCallbacks.remove(tag); }
    void notifyAuxDataModified() { auxDataCallbacks.call(); }

    // The matches of a case-sensitive regular expression, which the view highlights.
    void set_match_text(const std::wstring& pattern) { matches.setPattern(pattern); }
    const SelectionSet& visible_matches(SelectionRegion visible);

    // For the buffer: follows an insertion or, with a negative delta, an erasure.
    void adjustSelectionRegions(int64_t offset, int64_t delta, bool mirrorUpdate);
    // For the buffer, before another program's changes come in. Where they touch a field or a mirror, the snippet ends,
    // and typing goes on in one place.
    void leaveChangedSnippet(const std::vector<TextChange>& changes);
    // For the buffer: the whole text has gone.
    void reset();
    // For the undo history.
    SelectionState state() const;
    void restore(const SelectionState& state);
    uint64_t serialNumber() const { return serialNumber_; }

    AuxSelections auxSelections;
    SP<FoldData> folds = make_sp<FoldData>();

private:
    friend class TextBuffer;
    explicit TextBufferSelection(SP<TextBuffer> buffer);

    void followInsertion(int64_t offset, int64_t count, bool mirrorUpdate);
    void followErasure(SelectionRegion erased);

    SP<TextBuffer> buffer_;
    const uint64_t serialNumber_; // never used again, unlike an address
    SelectionStack stack;
    TrackedPoints trackedPoints_;
    TrackedRegionStack trackedRegions;
    SelectionSet protectedRegions_;
    callback_list<> auxDataCallbacks;
    VisibleMatches matches;
};
