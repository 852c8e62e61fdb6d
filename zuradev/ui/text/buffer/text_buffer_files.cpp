#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "ui/model/notifications.h"
#include "ui/settings/settings.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/text_writer.h"

namespace
{

using Change = UndoHistory::Change;

std::string unableToSave(const BufferSource& source, const std::string& reason)
{
    return "Unable to save " + toUtf8(source.description()) + ": " + reason;
}

bool userAgrees(const BufferSource& source, const char* question, const char* button)
{
    return NotificationManager::alive() &&
           NotificationManager::instance()->confirm(toUtf8(source.description()) + question, button);
}

// Whether the save may destroy what only the source holds.
bool userAcceptsLoss(const BufferSource& source)
{
    if (source.hasChanged() &&
        !userAgrees(source, "\n\nHas changed on disk.\nDo you want to overwrite it?", "Overwrite"))
        return false;
    return !source.holdsUnreadBytes() ||
           userAgrees(source,
                      " holds bytes that are not valid in its encoding. Saving replaces them with the text as it is "
                      "shown.",
                      "Save Anyway");
}

} // namespace

void TextBuffer::associate(std::unique_ptr<BufferSource> source)
{
    clear(false);
    link.replace(std::move(source));
    link.beginRead(*this, SourceLink::Purpose::Open);
}

void TextBuffer::readFinished(std::unique_ptr<TokenStorage> storage)
{
    const bool reverting = link.isReverting();
    if (reverting && !storage)
        return readFailed(system_error_text(ENOENT));

    const SP<TextBuffer> keepAlive(this);
    if (storage)
        link.catchUp(*storage, *storage_);
    link.readSucceeded();

    // Without text or history there is nothing that an undo could return to.
    if (reverting && (size() > 0 || !history.undoStack().empty() || !history.redoStack().empty()))
        swapStorageUndoably(std::move(storage));
    else if (storage)
        swapStorage(std::move(storage));
    if (reverting)
        history.markSaved();

    callbacks.fileLoaded.call();
    notify(reverting ? Change::Text : Change::None);
}

void TextBuffer::readFailed(const std::string& reason)
{
    const SP<TextBuffer> keepAlive(this);
    const std::string message = "Unable to read " + toUtf8(source()->description()) + ": " + reason;
    link.cancelRead();
    notify(Change::Selection); // the views showed neither text nor carets during the read
    reportError(message);
    runFileLoadedCallbacks();
}

void TextBuffer::revert()
{
    if (!canRevert() || actionDepth() > 0)
        return;
    log_helper() << "Reloading " << zevur::usubstring(source()->description());

    // Each view arranges to get its place back once the new text is in. Its settings may close others meanwhile.
    for (size_t i = 0; i < views_.size(); ++i)
    {
        auto session = make_sp<settings>();
        views_[i]->writeSessionOptions(session);
        session->values["force_read_selection"] = true;
        views_[i]->readSessionOptions(session);
    }
    link.beginRead(*this, SourceLink::Purpose::Revert);
}

void TextBuffer::revertWithEncoding(FileEncoding encoding)
{
    if (!canRevert())
        return;
    source()->setEncoding(encoding);
    revert();
}

bool TextBuffer::save(FileEncoding encoding)
{
    const SP<TextBuffer> keepAlive(this);
    saveError_.clear();
    if (!mayOverwriteSource())
        return false;
    if (const auto present = link.source(); present && !userAcceptsLoss(*present))
        return false;

    callbacks.preSave.call();
    const std::shared_ptr<BufferSource> target = link.source();
    // The question and the listeners may have begun another read.
    const bool saved = target && mayOverwriteSource() && writeToSource(*target, encoding);
    if (!target)
        history.markSaved();
    history.seal();

    callbacks.postSave.call();
    if (target)
        post_async_notification("did_write_file", value_map{ { "file", toUtf8(target->description()) } });
    return saved;
}

void TextBuffer::clear(bool notifyListeners)
{
    link.replace(nullptr);
    const int64_t erased = size();
    adjustSelectionRegions(0, -erased);
    for (TextBufferSelection* selection : selections_)
        selection->reset();
    storage_->eraseCharacters({ 0, erased });
    editCount_ += erased > 0;
    history.clear();
    notify(erased > 0 && notifyListeners ? Change::Text : Change::None);
}

void TextBuffer::markDirty()
{
    history.forgetSavePoint();
    callbacks.modified.call();
}

std::wstring TextBuffer::description(unsigned flags) const
{
    std::wstring text;
    if (!link.hasDescription())
        text = flags & UseName && !name.empty() ? name : L"untitled";
    else if (flags & DisplayPath)
        text = fromUtf8(display_path(toUtf8(source()->description())));
    else
        text = flags & FullPath ? source()->description() : source()->shortDescription();

    if (flags & WithDirtyMarker && isDirty())
        text += fromUtf8(DIRTY_MARKER);
    if (flags & WithEncoding && fileEncoding() != FileEncoding::Undefined)
        text += L" (" + fileEncodingDescription(fileEncoding()).str() + L")";
    return text;
}

void TextBuffer::lineEnding(LineEnding ending)
{
    storage_->lineEnding = ending;
    storage_->lineEndingIsDefault = false;
}

void TextBuffer::swapStorage(std::unique_ptr<TokenStorage> fresh)
{
    for (BufferView* view : views_)
        view->dropLayout();
    storage_ = std::move(fresh);
    storage_->spellingChecked = [this] {
        for (size_t i = 0; i < selections_.size(); ++i)
            selections_[i]->notifyAuxDataModified(); // has their views painted again
    };
    if (actionDepth() > 0)
        storage_->beginEdits();
    ++editCount_;
    for (BufferView* view : views_)
        view->ensureLayout();
    for (TextBufferSelection* selection : selections_)
        selection->adjustSelectionRegions(0, 0, false); // nothing moves, but what it has found in the text is stale
}

// Records it as the erasure of the old text and the insertion of the new.
void TextBuffer::swapStorageUndoably(std::unique_ptr<TokenStorage> fresh)
{
    history.commitPrediction();
    history.seal();
    beginAction("revert");
    history.recordErasure({ 0, size() });
    adjustSelectionRegions(0, -size());
    clearDependentText();
    for (TextBufferSelection* selection : selections_)
    {
        selection->clearProtectedRegions();
        // It has moved to the start with the erased text, and would take the view there.
        selection->eraseAuxSelection("scroll_position");
    }

    swapStorage(std::move(fresh));
    history.recordInsertion({ 0, size() });
    closeAction(false, false);
}

bool TextBuffer::mayOverwriteSource()
{
    if (isReading() || link.isUnread())
        saveError_ = unableToSave(*source(), isReading() ? "It is still being read" : "It has not been read");
    return saveError_.empty();
}

bool TextBuffer::writeToSource(BufferSource& target, FileEncoding encoding)
{
    const uint32_t written = editCount_;
    if (const std::optional<std::string> failure = writeText(*storage_, target, encoding))
    {
        saveError_ = unableToSave(target, *failure);
        return false;
    }

    // Work goes on while the user is asked for the administrator's password.
    if (editCount_ == written)
        history.markSaved();
    else
        history.forgetSavePoint();
    if (target.encoding() != FileEncoding::Undefined)
        target.setEncoding(fileEncoding());
    return true;
}
