#include "base/file.h"
#include "tests/support/shell.h"
#include "tests/support/temp_dir.h"

#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <memory>
#include <sys/resource.h>
#include <sys/stat.h>

TEST(File, ReadsWholeRegularFilesOnly)
{
    const temp_dir dir;
    const std::string contents(2000, 'x');
    const std::string file = dir.write("file", contents);
    ASSERT_EQ(mkfifo((dir / "pipe").c_str(), 0600), 0);

    string_buffer buffer("old");
    for (const std::string& refused : { dir / "missing", dir.path(), dir / "pipe", std::string("/dev/zero"), file })
    {
        unsigned char unused;
        unsigned char* data = &unused;
        uint64_t size = 1;
        EXPECT_FALSE(read_file(refused.c_str(), 1999, &data, &size)) << refused;
        EXPECT_TRUE(data == nullptr && size == 0) << refused;
        EXPECT_FALSE(read_file(refused.c_str(), &buffer, 1999)) << refused;
        EXPECT_EQ(buffer.str(), "old");
    }
    EXPECT_EQ(errno, EFBIG);

    ASSERT_TRUE(read_file(file.c_str(), &buffer, 2000));
    EXPECT_EQ(buffer.str(), contents);

    unsigned char* data = nullptr;
    uint64_t size = 1;
    ASSERT_TRUE(read_file(dir.write("empty", "").c_str(), 0, &data, &size));
    EXPECT_TRUE(std::unique_ptr<unsigned char[]>(data) && size == 0);
}

TEST(File, OnlyOtherProgramsEndAtTheLimitOnTheSizeOfFiles)
{
    const temp_dir dir;
    survive_file_size_limit();
    const rlimit limit = { 1000, 1000 };
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);

    std::string reason;
    EXPECT_FALSE(write_file((dir / "file").c_str(), std::string(2000, 'x').data(), 2000, &reason));
    EXPECT_EQ(reason, "File too large");
    const int status = std::system(("head -c 2000 /dev/zero >" + shell_word(dir / "other") + "; exit $?").c_str());
    EXPECT_EQ(WEXITSTATUS(status), 128 + SIGXFSZ);
}

TEST(File, StampsAreInTimeOrder)
{
    const temp_dir dir;
    const auto stamp_at = [file = dir.write("file", "")](timespec time) {
        const timespec times[] = { time, time };
        utimensat(AT_FDCWD, file.c_str(), times, 0);
        return file_write_time(file.c_str());
    };
    EXPECT_EQ(stamp_at({ 10, 999'999'000 }), 10'999'999);
    EXPECT_EQ(stamp_at({ 11, 0 }), 11'000'000);
    EXPECT_EQ(file_write_time((dir / "missing").c_str()), -1);
}

TEST(File, TellsFilesFromFolders)
{
    const temp_dir dir;
    const std::string file = dir.write("file", "abc"), folder = dir / "folder";
    EXPECT_FALSE(directory_exists(folder.c_str()) || file_exists(folder.c_str()));
    EXPECT_TRUE(create_dir(folder.c_str()));
    EXPECT_TRUE(directory_exists(folder.c_str()) && !file_exists(folder.c_str()));
    EXPECT_TRUE(file_exists(file.c_str()) && !directory_exists(file.c_str()));

    const std::unique_ptr<FILE, int (*)(FILE*)> stream(utf8_fopen(file.c_str(), "rb"), fclose);
    EXPECT_EQ(flength(stream.get()), 3);
    EXPECT_EQ(fgetc(stream.get()), 'a');
}
