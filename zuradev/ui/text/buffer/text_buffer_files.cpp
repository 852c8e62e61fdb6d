#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "ui/model/notifications.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/read_text.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/text_writer.h"
#include "zuradev/ui/text/buffer/undo_group.h"

namespace
{

using Change = UndoHistory::Change;

std::string unableToSave(const BufferSource& source, const std::string& reason)
{
    return "Unable to save " + toUtf8(source.description()) + ": " + reason;
}

bool userAgrees(const BufferSource& source, const std::string& question, const char* button)
{
    return NotificationManager::alive() &&
           NotificationManager::instance()->confirm(toUtf8(source.description()) + question, button);
}

// Links may come with a stranger's files, and lead to where programs are run.
bool mayWriteThere(BufferSource& source)
{
    const std::string folder = source.newFolder();
    return folder.empty() ||
           userAgrees(source, "\n\nNow leads to another folder: " + folder + "\nDo you want to save it there?",
                      "Save There");
}

// Whether the save may destroy what somebody else has written.
bool mayReplaceContents(BufferSource& source)
{
    using enum BufferSource::ForeignChange;
    const auto agrees = [&] {
        return userAgrees(source, "\n\nHas changed on disk.\nDo you want to overwrite it?", "Overwrite");
    };
    if (source.noteChange() == None)
        return true;
    bool mayReplace = agrees();
    // What has come during the question is asked about too. But a log never ends, so the second answer holds.
    if (source.noteChange() == New && mayReplace)
    {
        mayReplace = agrees();
        source.noteChange();
    }
    return mayReplace;
}

// Whether it may also destroy what only the source holds.
bool userAcceptsLoss(BufferSource& source)
{
    return mayReplaceContents(source) && mayWriteThere(source) &&
           (!source.holdsUnreadBytes() ||
            userAgrees(source,
                       " holds bytes that are not valid in its encoding. Saving replaces them with the text as it is "
                       "shown.",
                       "Save Anyway"));
}

} // namespace

void TextBuffer::associate(std::unique_ptr<BufferSource> source)
{
    clear(false);
    link.replace(std::move(source));
    link.beginRead(*this, SourceLink::Purpose::Open);
}

void TextBuffer::readFinished(std::optional<ReadText> read)
{
    const bool reverting = link.isReverting();
    const SP<TextBuffer> keepAlive(this);
    if (read)
        link.catchUp(*read->storage, *storage_);
    link.readSucceeded();
    if (reverting && read)
        takeReloadedText(std::move(*read));
    else if (read)
    {
        exchangeFileState(read->file);
        swapStorage(std::move(read->storage));
    }

    callbacks.fileLoaded.call();
    notify(reverting ? Change::Text : Change::None);
}

void TextBuffer::readFailed(const std::string& reason)
{
    const SP<TextBuffer> keepAlive(this);
    const std::string message = "Unable to read " + toUtf8(source()->description()) + ": " + reason;
    // The file may no longer hold the text.
    const bool isOnlyCopy = link.isReverting() && !link.isUnread();
    link.cancelRead();
    if (isOnlyCopy && !source()->isGone())
        history.forgetSavePoint();
    notify(isOnlyCopy ? Change::Text : Change::Selection); // the views showed neither text nor carets during the read
    reportError(message);
    runFileLoadedCallbacks();
}

void TextBuffer::layOutAhead(TokenStorage& fresh) const
{
    if (!views_.empty())
        fresh.layOutAhead(views_.front()->layoutInfo());
}

void TextBuffer::revert()
{
    if (!canRevert() || actionDepth() > 0)
        return;
    log_helper() << "Reloading " << zevur::usubstring(source()->description());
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
    bool saved = false;
    // The questions and the listeners may have begun another read. Other programs may write until the last moment, and
    // then the user is asked again, unless there is nothing of theirs to save.
    do
        saved = target && mayOverwriteSource() && writeToSource(*target, encoding);
    while (target && !saved && saveError_.empty() && isEdited() && mayReplaceContents(*target));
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
    format = { .lineEnding = format.lineEnding };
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
    format.lineEnding = ending;
    format.lineEndingIsDefault = false;
}

void TextBuffer::fileEncoding(FileEncoding encoding)
{
    format.encoding = encoding;
    format.encodingIsChosen = true;
}

FileState TextBuffer::exchangeFileState(const FileState& other)
{
    BufferSource* const file = source();
    const FileState before{ format, file && file->holdsUnreadBytes() };
    format = other.format;
    if (format.lineEndingIsDefault)
    {
        format.lineEnding = before.format.lineEnding;
        format.lineEndingIsDefault = before.format.lineEndingIsDefault;
    }
    if (file)
    {
        file->noteUnreadBytes(other.holdsUnreadBytes);
        file->setEncoding(format.encodingIsChosen ? format.encoding : FileEncoding::Undefined);
    }
    return before;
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

// Records it as the edits that lead from the old text to the new.
void TextBuffer::takeReloadedText(ReadText read)
{
    // Without text or history there is nothing that an undo could return to.
    const bool isFirstText = size() == 0 && history.size() == 0;
    history.commitPrediction();
    history.seal();

    beginAction(reloadCommand);
    for (TextBufferSelection* selection : selections_)
        selection->leaveChangedSnippet(read.changes);
    const FileState before = exchangeFileState(read.file);
    if (!read.changes.empty())
        history.recordFileState(before);
    // From the last on, so that each is still where it was found.
    const int64_t oldSize = size();
    for (size_t i = read.changes.size(); i-- > 0;)
    {
        TextChange& change = read.changes[i];
        if (!change.old.empty())
            history.record({ UndoAction::Erase, change.old, std::move(change.erased) });
        if (!change.fresh.empty())
            history.recordInsertion({ change.old.a, change.old.a + change.fresh.size() });

        // Whatever stands in a changed place keeps its distance from where that begins. Carets stay behind their words,
        // and nothing follows an end that moves away.
        const int64_t place = change.old.a + std::min(change.old.size(), change.fresh.size());
        const int64_t growth = change.fresh.size() - change.old.size();
        if (place < oldSize || growth > change.joined)
            adjustSelectionRegions(place, std::min(growth, change.joined));
        if (place < oldSize && growth > change.joined)
            adjustSelectionRegions(place + change.joined, growth - change.joined, true);
        if (read.inPlace)
        {
            storage_->eraseCharacters(change.old);
            storage_->insertCharacters(change.old.a, read.replacements[i]);
            ++editCount_;
        }
    }
    if (!read.inPlace)
        swapStorage(std::move(read.storage));
    history.markSaved();
    closeAction(false, false);
    if (isFirstText)
        history.clear();
}

bool TextBuffer::mayOverwriteSource()
{
    if (isReading() || link.isUnread())
        saveError_ = unableToSave(*source(), isReading() ? "It is still being read" : "It has not been read");
    return saveError_.empty();
}

bool TextBuffer::writeToSource(BufferSource& target, FileEncoding encoding)
{
    if (encoding != FileEncoding::Undefined)
        fileEncoding(encoding);
    if (format.encoding == FileEncoding::Undefined)
        takeDefaultEncoding();
    const uint32_t written = editCount_;
    if (const std::optional<std::string> failure = writeText(*storage_, format, target))
    {
        if (!failure->empty())
            saveError_ = unableToSave(target, *failure);
        return false;
    }

    format.lineEndingsAreMixed = false;
    // Work goes on while the user is asked for the administrator's password.
    if (editCount_ == written)
        history.markSaved();
    else
        history.forgetSavePoint();
    if (format.encodingIsChosen || target.encoding() != FileEncoding::Undefined)
        target.setEncoding(format.encoding);
    return true;
}

// The setting is for new documents: its byte-order mark, say, would break an existing script.
void TextBuffer::takeDefaultEncoding()
{
    const FileEncoding preferred = format.isNew ? options.defaultEncoding : FileEncoding::Undefined;
    format.encoding = preferred == FileEncoding::Undefined ? FileEncoding::Utf8 : preferred;
    format.encodingIsChosen = isCodePage(format.encoding); // no detection tells one from another
}
