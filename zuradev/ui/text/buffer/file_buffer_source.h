#pragma once

#include "zuradev/ui/text/buffer/buffer_source.h"
#include "zuradev/ui/text/buffer/file_record.h"
#include "zuradev/ui/text/buffer/reader_pool.h"
#include "zuradev/ui/text/encoding/file_format.h"

#include <functional>

// A file as the source of a buffer. It is read on a thread, and saved on the main thread.
class FileBufferSource : public BufferSource
{
public:
    // Is given the first line that is not empty, and may name the grammar for it.
    using FirstLineCallback = std::function<void(zevur::usubstring line, std::wstring& syntax)>;

    FileBufferSource(const std::wstring& path, FileEncoding encoding);

    // The next read gives this text in place of the file's, and how it is to be saved.
    void setContents(const_substring utf8, const FileState& state = {});

    // Another source for the same file, which knows as much about it. The second is for a file that has moved.
    std::unique_ptr<FileBufferSource> duplicate() const { return duplicateAt(path); }
    std::unique_ptr<FileBufferSource> duplicateAt(const std::wstring& newPath) const;

    const std::wstring& description() const override { return path; }
    const std::wstring& shortDescription() const override { return name; }
    FileEncoding encoding() const override { return encoding_; }
    void setEncoding(FileEncoding encoding) override { encoding_ = encoding; }

    void beginRead(TextBuffer* buffer, std::shared_ptr<ReadData> read) override;

    bool holdsUnreadBytes() const override { return record.holdsUnreadBytes; }
    void noteUnreadBytes(bool held = true) override { record.holdsUnreadBytes = held; }
    ForeignChange noteChange() override;
    std::string newFolder() const override;
    bool isGone() const override;
    void forgetRead() override { record.passedOver = std::exchange(record.file, std::nullopt); }
    std::unique_ptr<OutStream> write() override;

    void select() override;

    // Set before a read. It runs on the main thread while the reader waits, and never after the read was cancelled.
    FirstLineCallback firstLineCallback;
    FileRecord record;

private:
    static void finish_read(ReadData& read);

    const std::wstring path;
    const std::wstring name;
    FileEncoding encoding_;
    std::optional<std::wstring> contents;
    FileState contentsState;
};
