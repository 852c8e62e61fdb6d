#include "px/file_system.h"

#include "base/path.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace
{
using texts = std::vector<std::string>;

// Writes down every call as a text, and hands over what it has heard when it is destroyed.
class recorder : public read_file_callback,
                 public stat_file_callback,
                 public stream_file_callback,
                 public scan_single_dir_callback,
                 public scan_dir_callback
{
public:
    using bytes = const unsigned char*;
    using entries = const std::vector<file_info>&;

    explicit recorder(texts* out) : out(out) {}
    ~recorder() override
    {
        EXPECT_EQ(async, main);
        *out = main;
    }

    void async_file_read(const_substring, bytes data, uint64_t size) override { add(async, data, size); }
    void main_file_read(const_substring, bytes data, uint64_t size) override { add(main, data, size); }
    void async_stat_file(const_substring, bool found, const file_info& info) override { add(async, found, info); }
    void main_stat_file(const_substring, bool found, const file_info& info) override { add(main, found, info); }
    void async_stream_file(const_substring, bytes data, uint64_t size, uint64_t position, uint64_t length) override
    {
        add(async, data, size, position, length);
    }
    void main_stream_file(const_substring, bytes data, uint64_t size, uint64_t position, uint64_t length) override
    {
        add(main, data, size, position, length);
    }
    void async_scan_single_dir(const_substring dir, entries found) override { add(async, dir, found); }
    void main_scan_single_dir(const_substring dir, entries found) override { add(main, dir, found); }
    bool filter_scan_dir(const file_info* folder) override { return leaf_name(folder->name) != "skipped"; }
    void async_scan_dir(const_substring dir, entries found) override { add(async, dir, found); }
    void main_scan_dir(const_substring dir, entries found) override { add(main, dir, found); }

private:
    static void add(texts& heard, bytes data, uint64_t size)
    {
        heard.push_back(data ? std::string(data, data + size) : "null " + std::to_string(size));
    }
    static void add(texts& heard, bytes data, uint64_t size, uint64_t position, uint64_t length)
    {
        add(heard, data, size);
        heard.back() += " at " + std::to_string(position) + " of " + std::to_string(length);
    }
    static void add(texts& heard, bool found, const file_info& info)
    {
        heard.push_back((found ? "found " : "missing ") + std::to_string(info.size));
    }
    static void add(texts& heard, const_substring dir, entries found)
    {
        for (const file_info& entry : found)
            heard.push_back(make_relative_path(dir, entry.name).str());
    }

    texts async, main;
    texts* out;
};

struct FileSystem : testing::Test
{
    std::unique_ptr<recorder> record()
    {
        heard = { "the callback was not destroyed" };
        return std::make_unique<recorder>(&heard);
    }
    const texts& delivered()
    {
        drain_main_queue();
        return heard;
    }

    px_file_system* fs = start_main_loop();
    temp_dir dir;
    texts heard;
};
} // namespace

TEST_F(FileSystem, ReadsWholeFilesUpToALimit)
{
    const struct
    {
        std::string path;
        const char* expected;
    } cases[] = {
        { dir.write("fits", "0123456789"), "0123456789" },
        { dir.write("empty", ""), "" },
        { dir.write("long", "0123456789!"), "null 0" },
        { dir / "missing", "null 0" },
        { dir.path(), "null 0" },
    };
    for (auto& c : cases)
    {
        fs->read_file(c.path, record(), 10, 0);
        EXPECT_THAT(delivered(), ElementsAre(c.expected)) << c.path;
    }
}

TEST_F(FileSystem, ExaminesFiles)
{
    fs->stat_file(dir.write("file", "abc"), record(), 0);
    EXPECT_THAT(delivered(), ElementsAre("found 3"));
    fs->stat_file(dir / "missing", record(), 7);
    EXPECT_THAT(delivered(), ElementsAre("missing -1"));
}

TEST_F(FileSystem, StreamsInChunks)
{
    dir.write("file", "0123456789");
    const struct
    {
        const char* name;
        uint64_t offset, length, chunk_size;
        texts expected;
    } cases[] = {
        { "file", 0, 0, 4, { "0123 at 0 of 10", "4567 at 4 of 10", "89 at 8 of 10" } },
        { "file", 3, 5, 4, { "3456 at 3 of 10", "7 at 7 of 10" } },
        { "file", 4, 0, 100, { "456789 at 4 of 10" } },
        { "file", 8, UINT64_MAX, 2, { "89 at 8 of 10" } },
        // More chunks than a worker may have under way.
        { "file",
          4,
          0,
          1,
          { "4 at 4 of 10", "5 at 5 of 10", "6 at 6 of 10", "7 at 7 of 10", "8 at 8 of 10", "9 at 9 of 10" } },
        { "file", 11, 0, 4, { "null 0 at 11 of 10" } },
        { "file", 0, 0, 0, { "null 0 at 0 of 10" } },
        { "missing", 3, 5, 4, { "null 0 at 0 of 0" } },
    };
    for (auto& c : cases)
    {
        fs->stream_file(dir / c.name, c.offset, c.length, c.chunk_size, record(), 0);
        EXPECT_EQ(delivered(), c.expected);
    }
}

TEST_F(FileSystem, ListsFolders)
{
    for (const char* name : { "B.txt", "a.txt", "c.png", "inner/d.txt", "skipped/e.txt" })
        dir.write(name, "");
    const log_capture log;

    fs->scan_single_dir(dir.path(), record(), 0);
    EXPECT_THAT(delivered(), UnorderedElementsAre("a.txt", "B.txt", "c.png", "inner", "skipped"));
    fs->scan_single_dir(dir / "missing", record(), 0);
    EXPECT_THAT(delivered(), ElementsAre());

    fs->scan_dir(dir.path(), "*.txt", false, record(), 0);
    EXPECT_THAT(delivered(), ElementsAre("a.txt", "B.txt"));
    fs->scan_dir(dir.path(), "*.txt", true, record(), 0);
    EXPECT_THAT(delivered(), ElementsAre("a.txt", "B.txt", "inner/d.txt"));
    EXPECT_THAT(log.lines(), ElementsAre("scanning " + dir.path(), "scanned " + dir.path()));
}
