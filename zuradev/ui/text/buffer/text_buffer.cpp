#include "zuradev/ui/text/buffer/text_buffer.h"

#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

namespace
{

using Change = UndoHistory::Change;

// Lines of this length are worth a walk over the nodes of the whole text.
constexpr int64_t longStretch = 1024 * 1024;

std::wstring withTabsTranslated(zevur::usubstring text, int64_t column, const BufferOptions& options)
{
    std::wstring translated;
    for (wchar_t c : text)
    {
        const int64_t width = c != '\t' ? 1 : options.tabSize - (options.useTabStops ? column % options.tabSize : 0);
        translated.append(size_t(width), c == '\t' ? L' ' : c);
        column = c == '\n' ? 0 : column + width;
    }
    return translated;
}

} // namespace

TextBuffer::TextBuffer(zevur::usubstring text)
{
    swapStorage(std::make_unique<TokenStorage>(text));
    editCount_ = 0;
}

TextBuffer::~TextBuffer() = default;

void TextBuffer::beginAction(const_substring command)
{
    history.enterAction(command);
    if (actionDepth() > 1)
        return;
    storage_->beginEdits();
    for (BufferView* view : views_)
        view->hideFindResult();
}

void TextBuffer::endAction(bool leaveOpen, bool keepIfEmpty)
{
    // A plugin may end an action that it never began.
    if (actionDepth() > 0)
        notify(closeAction(leaveOpen, keepIfEmpty));
}

int TextBuffer::insertCharacters(int64_t position, zevur::usubstring text, bool raw)
{
    if (isReadOnly() || position < 0 || position > size())
        return 0;
    if (!raw && options.translateTabsToSpaces && text.find(L'\t'))
        return insertCharacters(position,
                                withTabsTranslated(text, storage_->extractRowColumn(position).second, options), true);

    const int64_t count = std::ssize(text);
    insertInAction(position, count, [&] { storage_->insertCharacters(position, text); });
    return int(count);
}

int64_t TextBuffer::insertUtf8(int64_t position, const_substring text)
{
    const std::string_view view = text.view();
    const size_t linesBegin = view.find('\n') + 1, linesEnd = view.rfind('\n') + 1;
    const bool hasTabsToTranslate = options.translateTabsToSpaces && view.find('\t') != view.npos;
    if (linesEnd - linesBegin < size_t(longStretch) || hasTabsToTranslate)
        return insertCharacters(position, fromUtf8(text));

    // The first line and the last join what stands there. Whole lines come between them.
    beginAction("insertCharacters");
    const std::wstring first = fromUtf8(text.substr(0, linesBegin)), last = fromUtf8(text.substr(linesEnd));
    int64_t count = insertCharacters(position, first + last, true);
    if (count > 0)
    {
        DetachedLines lines = storage_->makeLines(text.substr(linesBegin, linesEnd - linesBegin));
        count += lines.size();
        returnLines(position + std::ssize(first), std::move(lines));
    }
    endAction(false, false);
    return count;
}

void TextBuffer::returnLines(int64_t position, DetachedLines lines)
{
    insertInAction(position, lines.size(), [&] { storage_->returnLines(position, std::move(lines)); });
}

template <class Insertion>
void TextBuffer::insertInAction(int64_t position, int64_t count, Insertion insert)
{
    beginAction("insertCharacters");
    history.recordInsertion({ position, position + count });
    dependents.notifyDependentInsert(position);
    adjustSelectionRegions(position, count);
    insert();
    ++editCount_;
    endAction(false, false);
}

void TextBuffer::eraseCharacters(SelectionRegion region)
{
    region = region.intersection({ 0, size() });
    if (isReadOnly() || region.empty())
        return;

    beginAction("eraseCharacters");
    dependents.notifyDependentErase(region);
    adjustSelectionRegions(region.a, -region.size());
    const SelectionRegion lines = region.size() < longStretch ? SelectionRegion() : storage_->linesWithin(region);
    if (lines.size() >= longStretch)
    {
        history.recordErasure(lines, storage_->takeLines(lines));
        region.b -= lines.size();
    }
    history.recordErasure(region);
    storage_->eraseCharacters(region);
    ++editCount_;
    endAction(false, false);
}

void TextBuffer::undo()
{
    stepToTextChange(&UndoHistory::stepBack, &UndoHistory::canUndo);
}

void TextBuffer::redo()
{
    stepToTextChange(&UndoHistory::stepForward, &UndoHistory::canRedo);
}

void TextBuffer::softUndo()
{
    stepToAnyChange(&UndoHistory::stepBack);
}

void TextBuffer::softRedo()
{
    stepToAnyChange(&UndoHistory::stepForward);
}

void TextBuffer::maybeMarkUndoGroupsForGluing()
{
    history.seal();
    if (!history.isMarkedForGluing())
        history.markForGluing();
}

void TextBuffer::beginPredicting()
{
    if (canStep())
        history.beginPredicting();
}

void TextBuffer::rollbackPrediction()
{
    // Edits that cannot be taken back now stay in the history, from where they can be undone later.
    if (canStep())
        notify(history.rollbackPrediction());
    else
        history.commitPrediction();
}

void TextBuffer::addDependentText(SelectionRegion source, SelectionRegion target, SharedTransform transform)
{
    addDependentText(source, target, std::move(transform), target.b < source.b);
}

void TextBuffer::addDependentText(SelectionRegion source, SelectionRegion target, SharedTransform transform,
                                  bool targetBefore)
{
    dependents.add({ source, target, std::move(transform), targetBefore });
}

SP<TextBufferSelection> TextBuffer::addSelection()
{
    return selections_.emplace_back(new TextBufferSelection(this));
}

void TextBuffer::runFileLoadedCallbacks()
{
    const SP<TextBuffer> keepAlive(this);
    callbacks.fileLoaded.call();
}

// Answers what the listeners have to be told.
Change TextBuffer::closeAction(bool leaveOpen, bool keepIfEmpty)
{
    if (actionDepth() > 1)
    {
        history.leaveAction();
        return Change::None;
    }

    Change change = history.openChange();
    if (change == Change::None && !keepIfEmpty && !history.isRecordingStep())
    {
        history.dropGroup();
        storage_->endEdits();
        return change;
    }

    for (TextBufferSelection* selection : selections_)
        selection->checkForOutsideProtectedRegions();
    const uint32_t editsBefore = editCount_;
    dependents.dependentTextRecalculateDirty(*this);
    history.keepGroup(leaveOpen);
    storage_->endEdits();
    return editCount_ != editsBefore ? Change::Text : change;
}

void TextBuffer::adjustSelectionRegions(int64_t position, int64_t delta, bool caretsStay)
{
    if (delta == 0)
        return;
    for (TextBufferSelection* selection : selections_)
        selection->adjustSelectionRegions(position, delta, caretsStay || dependents.recalculating());
    dependents.dependentTextAdjust(position, delta);
}

void TextBuffer::notify(Change change)
{
    if (change == Change::None)
        return;
    const SP<TextBuffer> keepAlive(this);
    if (change == Change::Text)
        callbacks.modified.call();
    openFoldsAroundSelections();
    callbacks.selectionModified.call();
}

void TextBuffer::openFoldsAroundSelections()
{
    for (BufferView* view : views_)
        view->openFoldsAroundSelection();
}

// Answers whether the text changed.
bool TextBuffer::stepOnce(Change (UndoHistory::*step)())
{
    if (!canStep())
        return false;
    const SP<TextBuffer> keepAlive(this);
    const bool textChanged = (history.*step)() == Change::Text;
    callbacks.selectionModified.call();
    if (textChanged)
        callbacks.modified.call();
    return textChanged;
}

void TextBuffer::stepToAnyChange(Change (UndoHistory::*step)())
{
    const SP<TextBuffer> keepAlive(this);
    stepOnce(step);
    openFoldsAroundSelections();
}

void TextBuffer::stepToTextChange(Change (UndoHistory::*step)(), bool (UndoHistory::*isThereAny)() const)
{
    const SP<TextBuffer> keepAlive(this);
    // A listener may act at every step: what it parks is discarded, and what it puts on the stack is not stepped over
    // without end.
    for (int steps = history.size(); canStep(); --steps)
    {
        history.discardParked();
        if (steps == 0 || !(history.*isThereAny)() || stepOnce(step))
            break;
    }
    openFoldsAroundSelections();
}
