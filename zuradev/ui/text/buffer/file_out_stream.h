#pragma once

#include "base/file_writer.h"
#include "zuradev/ui/text/buffer/buffer_source.h"
#include "zuradev/ui/text/buffer/file_record.h"

// Saves to a file. One that belongs to the administrator, and is closed to the user, is written as a temporary file and
// copied into place with the administrator's rights.
class FileOutStream : public OutStream
{
public:
    // Replaces the file only in a state that the record knows, and then notes the new one there.
    FileOutStream(const std::string& path, FileRecord& record);
    ~FileOutStream() override;

    void write(const unsigned char* bytes, size_t n) override { writer->write(bytes, n); }
    bool finish() override;
    std::string failure() const override;

private:
    void redirectToTemporaryFile();

    const std::string path;
    FileRecord& record;
    std::string destPath; // for the administrator, without links
    std::string tempPath; // empty for a direct write
    std::unique_ptr<file_writer> writer;
    bool overtaken = false;
};
