#pragma once

#include "tests/support/main_loop.h"
#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"

#include <sys/stat.h>

// A buffer with a file, and a user who answers all questions alike.
class FilesTest : public BufferTest
{
protected:
    FilesTest()
    {
        begin_reading_files();
        chmod(dir.path().c_str(), 0777);
        NotificationManager::instance()->confirm = [this](const std::string& question, const char*) {
            questions.push_back(question);
            return agrees;
        };
    }

    void beginOpening(FileEncoding encoding = FileEncoding::Undefined,
                      FileBufferSource::FirstLineCallback onFirstLine = {})
    {
        auto source = std::make_unique<FileBufferSource>(fromUtf8(path), encoding);
        source->firstLineCallback = std::move(onFirstLine);
        buffer->associate(std::move(source));
    }

    void finishReading()
    {
        ASSERT_TRUE(run_until([&] { return !buffer->isReading(); }));
    }

    void open(const std::string& bytes, FileEncoding encoding = FileEncoding::Undefined)
    {
        dir.write("file", bytes);
        start(L"");
        beginOpening(encoding);
        finishReading();
    }

    temp_dir dir;
    const std::string path = dir / "file";
    std::vector<std::string> questions;
    bool agrees = false;
};
