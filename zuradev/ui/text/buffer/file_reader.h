// One read of a source into a storage, on a reader thread.
#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/read_text.h"

#include <atomic>

class NewSyntax;

struct ReadData
{
    // The main thread's alone. Once the read is cancelled, the source may be gone.
    FileBufferSource* source = nullptr;
    SP<TextBuffer> buffer;
    FileBufferSource::FirstLineCallback firstLineCallback;
    double readStartTime = 0;
    SP<NewSyntax> syntax; // the buffer's at the start
    bool spellingChanged = false;

    // What to read.
    std::string pathUtf8;
    FileEncoding encoding = FileEncoding::Undefined;
    FileEncoding fallbackEncoding = FileEncoding::Undefined;
    std::optional<std::wstring> contents; // in place of the file
    std::optional<int64_t> shownSize;     // of a reload: of the text that the buffer shows meanwhile

    // Both threads use these while it runs.
    std::atomic<bool> cancelled = false;
    std::atomic<uint64_t> bytesRead = 0;
    std::atomic<uint64_t> totalBytes = 0;

    // The reader's, until it has ended.
    ReadText text;
    std::string folder;                // as by real_folder, at the start
    std::optional<file_info> fileInfo; // at the start
    int error = 0;                     // the system's number; the storage is then of no use
    bool askedForSyntax = false;
    const NewSyntax* awaitedGrammar = nullptr;
    bool changedMeanwhile = false;
    bool isHalfWritten = false; // of a reload: another program is replacing the text, or has done so meanwhile
};

// Whether a program has the file open for writing. False where the file system does not tell.
bool isBeingWritten(const std::string& path);

// Reads the text. It waits for answers of the main thread, so it must not run there. What it answers is for queueRead.
[[nodiscard]] const NewSyntax* readDocument(ReadData& read);
