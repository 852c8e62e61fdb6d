#pragma once

#include "base/file_writer.h"
#include "zuradev/ui/text/buffer/buffer_source.h"

#include <functional>

// Saves to a file. One that belongs to the administrator, and is closed to the user, is written as a temporary file and
// copied into place with the administrator's rights.
class FileOutStream : public OutStream
{
public:
    // The first function is asked right before the file gets its new contents. The second is given the file as it was
    // when it had them.
    FileOutStream(const std::string& path, std::function<bool()> mayReplace,
                  std::function<void(const file_info&)> onWritten);
    ~FileOutStream() override;

    void write(const unsigned char* bytes, size_t n) override { writer->write(bytes, n); }
    bool finish() override;
    std::string failure() const override;

private:
    void redirectToTemporaryFile();

    std::string destPath; // for the administrator, without links
    std::string tempPath; // empty for a direct write
    std::unique_ptr<file_writer> writer;
    std::function<bool()> mayReplace;
    std::function<void(const file_info&)> onWritten;
    bool overtaken = false;
};
