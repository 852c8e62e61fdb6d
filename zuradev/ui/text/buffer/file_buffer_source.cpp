#include "zuradev/ui/text/buffer/file_buffer_source.h"

#include "base/log.h"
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

FileBufferSource::~FileBufferSource()
{
    FileBufferSource::cancelRead();
}

void FileBufferSource::setContents(const_substring utf8)
{
    contents = fromUtf8(replace_invalid_utf8(utf8));
}

const std::wstring* FileBufferSource::pendingContents() const
{
    const std::optional<std::wstring>& text = currentRead ? currentRead->contents : contents;
    return text ? &*text : nullptr;
}

std::unique_ptr<FileBufferSource> FileBufferSource::duplicateAt(const std::wstring& newPath) const
{
    auto copy = std::make_unique<FileBufferSource>(newPath, encoding_);
    copy->fileInfo = fileInfo;
    copy->passedOver = passedOver;
    copy->editsWhenGone = editsWhenGone;
    copy->lostBytes = lostBytes;
    return copy;
}

void FileBufferSource::beginRead(TextBuffer* buffer, std::unique_ptr<TokenStorage> storage)
{
    cancelRead();
    const auto read = currentRead = std::make_shared<ReadData>();
    read->source = this;
    read->buffer = buffer;
    read->firstLineCallback = std::exchange(firstLineCallback, {});
    read->pathUtf8 = toUtf8(path);
    read->encoding = encoding_;
    read->fallbackEncoding = buffer->options.fallbackEncoding;
    read->contents = std::exchange(contents, std::nullopt);
    read->text = { std::move(storage), { { .lineEnding = buffer->lineEnding() }, lostBytes } };
    if (buffer->isReverting())
        read->shownSize = buffer->size();

    queueRead([read] {
        const NewSyntax* awaited = readDocument(*read);
        if (!awaited)
            px_set_timeout([read] { finish_read(*read); }, 0);
        return awaited;
    });
}

void FileBufferSource::cancelRead()
{
    if (const auto read = std::exchange(currentRead, nullptr))
        read->cancelled = true;
}

float FileBufferSource::readProgress() const
{
    const uint64_t total = currentRead ? currentRead->totalBytes.load() : 0;
    return total == 0 ? 0.0f : std::min(float(currentRead->bytesRead) / float(total), 1.0f);
}

bool FileBufferSource::hasChanged() const
{
    const std::optional<file_info> now = examineFile(toUtf8(path));
    return now && !isSameState(fileInfo, *now);
}

std::unique_ptr<OutStream> FileBufferSource::write()
{
    return std::make_unique<FileOutStream>(toUtf8(path), [this] {
        lostBytes = false;
        editsWhenGone.reset();
        resetChanged();
    });
}

void FileBufferSource::resetChanged()
{
    if (const std::optional<file_info> info = examineFile(toUtf8(path)))
        fileInfo = *info;
    else
        log_helper() << "unable to reset file info";
}

void FileBufferSource::select()
{
    set_virtual_current_directory(toUtf8(zevur::branch_path(path)));
}

void FileBufferSource::finish_read(ReadData& read)
{
    // The reader may be the last to let go of the record, so all that belongs to this thread is taken out of it.
    const SP<TextBuffer> buffer = std::move(read.buffer);
    ReadText text = std::move(read.text);
    read.firstLineCallback = nullptr;
    if (read.cancelled)
        return;

    FileBufferSource& source = *read.source;
    source.currentRead.reset();
    if (read.fileInfo && read.error == 0)
        source.fileInfo = *read.fileInfo;
    else if (read.fileInfo)
        source.passedOver = read.fileInfo;

    if (read.error == ENOENT)
    {
        log_helper() << "Unable to open " << read.pathUtf8;
        return buffer->readFinished(std::nullopt);
    }
    if (read.error != 0)
        return buffer->readFailed(system_error_text(read.error));

    if (read.changedMeanwhile && NotificationManager::alive())
        NotificationManager::instance()->statusMessage(source.path + L" changed while it was being read");
    buffer->readFinished(std::move(text));
}
