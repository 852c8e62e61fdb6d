#pragma once

#include "base/file.h"
#include "zuradev/ui/text/buffer/buffer_source.h"
#include "zuradev/ui/text/buffer/reader_pool.h"

#include <functional>
#include <optional>

// A file as the source of a buffer. It is read on a thread, and saved on the main thread.
class FileBufferSource : public BufferSource
{
public:
    // Is given the first line that is not empty, and may name the grammar for it.
    using FirstLineCallback = std::function<void(zevur::usubstring line, std::wstring& syntax)>;

    FileBufferSource(const std::wstring& path, FileEncoding encoding);

    // The next read gives this text in place of the file's.
    void setContents(const_substring utf8);

    // Another source for the same file, which knows as much about it. The second is for a file that has moved.
    std::unique_ptr<FileBufferSource> duplicate() const { return duplicateAt(path); }
    std::unique_ptr<FileBufferSource> duplicateAt(const std::wstring& newPath) const;

    const std::wstring& description() const override { return path; }
    const std::wstring& shortDescription() const override { return name; }
    FileEncoding encoding() const override { return encoding_; }
    void setEncoding(FileEncoding encoding) override { encoding_ = encoding; }

    void beginRead(TextBuffer* buffer, std::shared_ptr<ReadData> read) override;

    bool holdsUnreadBytes() const override { return lostBytes; }
    void noteUnreadBytes(bool held = true) override { lostBytes = held; }
    bool hasChanged() const override;
    std::unique_ptr<OutStream> write() override;
    // Takes that state of the file for the one that the buffer knows. The present one may be another program's already:
    // some format a file as soon as it is saved.
    void resetChanged(const file_info& written);

    void select() override;

    // For the next read. It runs on the main thread while the reader waits, and never after the read was cancelled.
    FirstLineCallback firstLineCallback;
    // The file when it was last read or saved, without its name.
    file_info fileInfo;
    // A later state of it that could not be read, or that the user did not want.
    std::optional<file_info> passedOver;
    // The buffer's edit count when the file had gone, if all its text had been in there.
    std::optional<uint32_t> editsWhenGone;

private:
    static void finish_read(ReadData& read);

    const std::wstring path;
    const std::wstring name;
    FileEncoding encoding_;
    std::optional<std::wstring> contents;
    bool lostBytes = false;
};
