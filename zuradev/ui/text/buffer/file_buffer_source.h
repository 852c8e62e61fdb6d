#pragma once

#include "base/file.h"
#include "zuradev/ui/text/buffer/buffer_source.h"
#include "zuradev/ui/text/buffer/reader_pool.h"
#include "zuradev/ui/text/encoding/file_format.h"

#include <functional>
#include <optional>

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

    bool holdsUnreadBytes() const override { return lostBytes; }
    void noteUnreadBytes(bool held = true) override { lostBytes = held; }
    bool hasChanged() override;
    void forgetRead() override { passedOver = std::exchange(fileInfo, file_info()); }
    std::string newFolder() const override;
    bool isGone() const override;
    std::unique_ptr<OutStream> write() override;
    // Takes that state of the file for the one that the buffer knows. The present one may be another program's already:
    // some format a file as soon as it is saved.
    void resetChanged(const file_info& written);

    void select() override;

    // For the next read. It runs on the main thread while the reader waits, and never after the read was cancelled.
    FirstLineCallback firstLineCallback;
    // The file when it was last read or saved, without its name.
    file_info fileInfo;
    // Where the text was read or last saved, as by real_folder; for a new document, where it was begun. Empty when that
    // is not known, and then any will do.
    std::string folder;
    // A later state of it that brings the buffer nothing: it could not be read, or the user did not want it. A file
    // that has gone has the state of a default record.
    std::optional<file_info> passedOver;
    // Whether the last reload was given up, since another program was writing the file anew. The next one takes what is
    // there: some programs never end.
    bool wasHalfWritten = false;

private:
    static void finish_read(ReadData& read);
    bool isAsLastSeen() const;

    const std::wstring path;
    const std::wstring name;
    FileEncoding encoding_;
    std::optional<std::wstring> contents;
    FileState contentsState;
    std::optional<file_info> lastSeen; // by hasChanged, and so what a save may replace
    bool lostBytes = false;
};
