#include "zuradev/ui/text/buffer/file_buffer_source.h"

#include "base/log.h"
#include "base/path.h"
#include "base/real_folder.h"
#include "base/unicode.h"
#include "px/main_queue.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_out_stream.h"
#include "zuradev/ui/text/buffer/file_reader.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/files/wide_path.h"

FileBufferSource::FileBufferSource(const std::wstring& path, FileEncoding encoding)
    : path(path), name(zevur::leaf_name(path).str()), encoding_(encoding)
{}

void FileBufferSource::setContents(const_substring utf8, const FileState& state)
{
    contents = fromUtf8(replace_invalid_utf8(utf8));
    contentsState = state;
}

std::unique_ptr<FileBufferSource> FileBufferSource::duplicateAt(const std::wstring& newPath) const
{
    auto copy = std::make_unique<FileBufferSource>(newPath, encoding_);
    copy->record = record;
    if (newPath != path)
        copy->record.folder = real_folder(toUtf8(newPath));
    return copy;
}

void FileBufferSource::beginRead(TextBuffer* buffer, std::shared_ptr<ReadData> read)
{
    read->source = this;
    read->buffer = buffer;
    read->firstLineCallback = std::exchange(firstLineCallback, {});
    read->pathUtf8 = toUtf8(path);
    read->encoding = encoding_;
    read->fallbackEncoding = buffer->options.fallbackEncoding;
    read->text.file = contents ? contentsState : FileState{ { .lineEnding = buffer->lineEnding() } };
    read->contents = std::exchange(contents, std::nullopt);

    queueRead([read = std::move(read)]() mutable {
        const NewSyntax* awaited = readDocument(*read);
        // The reader gives the record away, since much in it may only end on the main thread.
        if (!awaited)
            px_set_timeout([read = std::move(read)] { finish_read(*read); }, 0);
        return awaited;
    });
}

BufferSource::ForeignChange FileBufferSource::noteChange()
{
    const std::optional<file_info> present = examineFile(toUtf8(path));
    const bool isNoted = record.isPassedOver(present);
    record.passedOver = record.isOutdatedBy(present) ? present : std::nullopt;
    if (!record.passedOver)
        return ForeignChange::None;
    return isNoted ? ForeignChange::Noted : ForeignChange::New;
}

std::string FileBufferSource::newFolder() const
{
    const std::string present = real_folder(toUtf8(path));
    const bool isNamed = convert_from_native_path(present + '/') == branch_path(toUtf8(path)).str() + '/';
    return record.folder.empty() || record.folder == present || isNamed ? "" : present;
}

bool FileBufferSource::isGone() const
{
    return record.file && record.change == FileRecord::Change::Gone;
}

std::unique_ptr<OutStream> FileBufferSource::write()
{
    return std::make_unique<FileOutStream>(toUtf8(path), record);
}

void FileBufferSource::select()
{
    set_virtual_current_directory(toUtf8(zevur::branch_path(path)));
}

void FileBufferSource::finish_read(ReadData& read)
{
    if (read.cancelled)
        return;

    using enum FileRecord::Change;
    FileBufferSource& source = *read.source;
    FileRecord& record = source.record;
    if (record.folder.empty())
        record.folder = read.folder;
    if (read.error == ENOENT)
    {
        record.change = Gone;
        log_helper() << "Unable to open " << read.pathUtf8;
        if (read.shownSize && NotificationManager::alive())
            NotificationManager::instance()->statusMessage(source.path + L" is no longer there");
        return read.buffer->readFinished(std::nullopt);
    }
    // What the buffer has read or saved before was whole.
    const bool isNews = read.changedMeanwhile || record.isOutdatedBy(read.fileInfo);
    if (isNews && read.isHalfWritten && std::exchange(record.change, HalfWritten) != HalfWritten)
        return read.buffer->readFinished(std::nullopt);
    if (read.error == EACCES)
        record.change = Gone; // until it can be read
    else if (read.error != 0)
        record.passedOver = read.fileInfo;
    else if (read.fileInfo)
        record = { read.fileInfo, read.folder, record.holdsUnreadBytes };
    if (read.error != 0)
        return read.buffer->readFailed(system_error_text(read.error));

    if (read.changedMeanwhile && NotificationManager::alive())
        NotificationManager::instance()->statusMessage(source.path + L" changed while it was being read");
    read.buffer->readFinished(std::move(read.text));
}
