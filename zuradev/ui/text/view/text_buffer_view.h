#pragma once

#include "base/callback_list.h"
#include "zuradev/core/object_id.h"
#include "zuradev/ui/text/buffer/buffer_view.h"
#include "zuradev/ui/text/render/view_style.h"
#include "zuradev/ui/text/view/viewport.h"

#include <map>

struct FoldCandidate;
class SelectionStack;
class TextBuffer;
class TextBufferSelection;
class TokenRenderer;
class zuradev_text_control;

// One way of looking at a document: its selection state, settings, style, layout and viewport. Every text control and
// every minimap has its own, made by TextBuffer::addView. Main thread only.
class TextBufferView final : public BufferView, public ref_counted
{
public:
    using Callback = std::function<void()>;

    TextBufferView(SP<TextBuffer> buffer, Canvas* canvas);
    ~TextBufferView() override;

    const SP<TextBuffer>& buffer() const { return buffer_; }

    // Selection
    const SP<TextBufferSelection>& selection() const { return selection_; }
    // From now on both views have the same selections, named regions and folds.
    void useSelectionFrom(const SP<TextBufferView>& other);
    const SelectionStack& selectionStack() const;
    const SelectionSet& selectionSet() const;
    // These two seal the open undo group, so that the change does not merge with the edit before it.
    SelectionStack& mutableSelectionStack();
    SelectionSet& mutableSelectionSet();
    SelectionSet& autoSelectionSet();
    // For the status bar, such as "Line 3, Column 7": selection_description.cpp
    std::wstring selectionDescription() const;

    // Settings
    // The view applies them at once and at every change, also to its document. Null until they are given.
    void options(SP<settings> layer);
    const SP<settings>& options() const { return options_; }
    void applyOptions();
    const ViewStyle& style() const { return style_; }
    UnicodeFont* font() const { return style_.geometry.font; }
    float lineHeight() const { return style_.geometry.fontLayout().lineAdvance(); }

    // Layout
    // Views that would lay the text out alike share one. Only a question about geometry costs anything.
    const SP<TokenRenderer>& layout() const { return layout_; }
    void layoutChanged();
    // Between these two the view has none, and the document may exchange its storage.
    void dropLayout() override;
    void ensureLayout() override;
    LayoutInfo layoutInfo() const override;
    // The setting "wrap_width" in pixels or, without one, the width that the owner has made available.
    float wrapWidth() const;
    void wrapWidth(float available);
    point viewExtents() const;
    float gutterWidth(bool lineNumbers) const;

    // Coordinates
    point screenToView(point p) const { return viewport.screenToView(p); }
    point viewToScreen(point p) const { return viewport.viewToScreen(p); }
    int64_t screenToPoint(point p) const { return viewToPoint(screenToView(p)); }
    // Where a row wraps, xpos chooses between its end and the start of the next.
    point pointToView(int64_t offset, double xpos = SelectionRegion::noXpos) const;
    int64_t viewToPoint(point p) const;
    interval2d viewArea() const { return viewport.area(); }
    // From the top left corner to the bottom right one; the approximation covers that, and is cheaper.
    SelectionRegion visibleRegion() const;
    SelectionRegion approxVisibleRegion() const;
    // Whether the point is on selected text; never for a lone caret.
    bool viewInSelection(point p) const;

    // Scrolling
    float zoomLevel() const { return viewport.zoomLevel; }
    point translation() const { return viewport.translation(); }
    point renderTranslation() const { return viewport.renderTranslation(); }
    // The caller keeps it within the maximum. A move of one line is not animated.
    void setTranslation(point target, bool animate) { viewport.setTranslation(target, animate, lineHeight() + 1); }
    void setTranslationX(double x, bool animate) { setTranslation({ std::floor(x), translation().y }, animate); }
    void setTranslationY(double y, bool animate) { setTranslation({ translation().x, std::floor(y) }, animate); }
    void setRenderTranslation(point render, point target) { viewport.setRenderTranslation(render, target); }
    point maximumTranslation() const;
    // Keeps the view filled with text, whatever "scroll_past_end" says.
    point maximumContainedTranslation() const;

    // Folding: view_folding.cpp
    const SP<FoldData>& get_fold_data() const;
    const SelectionSet& foldedRegions() const { return get_fold_data()->regions; }
    bool isFolded(SelectionRegion region) const { return foldedRegions().contains(region); }
    // All answer whether the folds have changed. Folds that overlap become one; those that only touch do not.
    bool fold(SelectionRegion region) { return fold(std::vector{ region }); }
    bool fold(const std::vector<SelectionRegion>& regions);
    // Removes the folds that intersect a region, and appends them to the list.
    bool unfold(SelectionRegion region, std::vector<SelectionRegion>* removed = nullptr);
    bool unfold(const std::vector<SelectionRegion>& regions, std::vector<SelectionRegion>* removed = nullptr);
    // Opens all folds inside which a region begins or ends.
    void openFoldsAround(const SelectionSet& regions);
    void applyFoldData(SP<FoldData> folds);
    // Appends the lines around the viewport that get a fold button, with y in view units.
    void extractFoldCandidateLocations(std::vector<FoldCandidate>* out) const;

    // Sessions: view_session.cpp
    void writeSessionOptions(SP<settings> out);
    // Zoom and settings come back at once; translation, selection and regions when the document has been read.
    void readSessionOptions(SP<settings> in);

    // Drawing: view_drawing.cpp
    // The gutter comes first, and lists the highlighted rows for the text.
    void drawGutter(Canvas* canvas, const interval2d& area, bool lineNumbers, bool focused,
                    std::vector<interval2d>& lineHighlights);
    void draw(Canvas* canvas, bool focused, const std::vector<interval2d>& lineHighlights);

    // Listeners
    void addActivatedCallback(const void* tag, Callback callback) { activated.add(tag, std::move(callback)); }
    // After a change of the settings these run on a later turn of the main loop.
    void addSettingsChangedCallback(const void* tag, Callback callback)
    {
        settingsChanged.add(tag, std::move(callback));
    }
    void addFoldsChangedCallback(const void* tag, Callback callback) { foldsChanged.add(tag, std::move(callback)); }
    void addStatusCallback(const void* tag, Callback callback) { statusChanged.add(tag, std::move(callback)); }
    void clearCallbacksByTag(const void* tag);
    // Also makes the document's folder, or else "default_dir", the one in which prompts start.
    void notifyActivated();
    void notifySettingsChanged() { settingsChanged.call(); }
    void notifyStatusChanged() { statusChanged.call(); }

    const uint32_t objectId = zevur::issueObjectId();
    Viewport viewport;
    zuradev_text_control* control = nullptr; // that shows it
    bool overwrite = false;
    bool findResult = false; // the selection is what the find panel has just found
    std::map<std::wstring, std::wstring> statusEntries;

private:
    void hideFindResult() override { findResult = false; }
    void openFoldsAroundSelection() override { openFoldsAround(selectionSet()); }

    SP<TextBuffer> buffer_; // outlasts the layout, which is kept in its storage
    SP<TextBufferSelection> selection_;
    SP<settings> options_;
    ViewStyle style_;
    float availableWrapWidth = 0;
    SP<TokenRenderer> layout_;
    callback_list<> activated, settingsChanged, foldsChanged, statusChanged;
};
