#include "base/binary_stream.h"
#include "tests/support/full_disk.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/random_input.h"
#include "tests/support/temp_dir.h"
#include "ui/settings/compressed_container.h"
#include "ui/settings/startup_cache.h"
#include "ui/settings/startup_cache_fs.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace fs = std::filesystem;

namespace
{

constexpr uint32_t magic = 0x552ECACE;

struct recording_callback : read_file_callback
{
    void async_file_read(const_substring, const unsigned char* data, uint64_t size) override
    {
        text = data ? std::string(data, data + size) : "unreadable";
    }
    void main_file_read(const_substring, const unsigned char*, uint64_t) override { on_read(text); }

    std::string text;
    std::function<void(const std::string&)> on_read;
};

class StartupCache : public testing::Test
{
protected:
    ~StartupCache() override { write_startup_cache(); }

    void open() { init_startup_cache(cache_file.c_str(), { "*.session" }); }
    // Answers the log line.
    std::string close()
    {
        const log_capture log;
        write_startup_cache();
        return log.lines().at(0);
    }
    void start_read(const char* name, std::function<void(const std::string&)> on_read)
    {
        auto callback = std::make_unique<recording_callback>();
        callback->on_read = std::move(on_read);
        cached->read_file(folder / name, std::move(callback), 100, 0);
    }
    std::string read(const char* name)
    {
        std::string result;
        start_read(name, [&](const std::string& text) { result = text; });
        drain_main_queue();
        return result;
    }
    void cache_files(const std::vector<const char*>& names)
    {
        open();
        for (const char* name : names)
        {
            folder.write(name, name);
            read(name);
        }
        close();
    }
    // Keeps the stamp, so that with the same size only a read from the disk can tell.
    void change_secretly(const char* name, const char* text)
    {
        const auto stamp = fs::last_write_time(folder / name);
        fs::last_write_time(folder.write(name, text), stamp);
    }
    void touch(const char* name)
    {
        fs::last_write_time(folder / name, fs::last_write_time(folder / name) + std::chrono::seconds(1));
    }

    temp_dir folder;
    const std::string cache_file = folder / "Startup.cache";
    const std::unique_ptr<px_file_system> cached = create_startup_cache_fs(start_main_loop());
};

TEST_F(StartupCache, ServesTheNextStartUpUntilItIsWritten)
{
    cache_files({ "a", "b" });
    change_secretly("a", "A");

    open();
    EXPECT_EQ(read("a") + read("b") + read("b"), "abb");
    fs::remove(cache_file);
    EXPECT_EQ(close(), "startup cache, total files: 2 cache hits: 3");
    EXPECT_FALSE(fs::exists(cache_file));

    EXPECT_EQ(read("a"), "A");
    EXPECT_FALSE(will_write_to_startup_cache(folder / "a"));
}

TEST_F(StartupCache, HasAFixedFormat)
{
    cache_files({ "b", "a" });
    binary_output_stream body;
    body << 2;
    for (const char* name : { "a", "b" })
        body << folder / name << file_write_time((folder / name).c_str()) << name;

    const std::string bytes = folder.read("Startup.cache");
    EXPECT_EQ(bytes.substr(0, 8), std::string("\xCE\xCA\x2E\x55") +
                                      (binary_output_stream() << uint32_t(body.bytes().size())).bytes().str());
    EXPECT_EQ(unpack_container(magic, bytes), body.bytes().str());
}

TEST_F(StartupCache, ReplacesStaleEntriesAndDropsUnusedOnes)
{
    cache_files({ "same", "touched", "grown", "deleted", "unused", "a.session" });
    change_secretly("touched", "TOUCHED");
    touch("touched");
    change_secretly("grown", "grown more");
    change_secretly("a.session", "A.SESSION");
    fs::remove(folder / "deleted");

    open();
    EXPECT_EQ(read("same"), "same");
    EXPECT_EQ(read("touched"), "TOUCHED");
    EXPECT_EQ(read("grown"), "grown more");
    EXPECT_EQ(read("deleted"), "unreadable");
    EXPECT_EQ(read("a.session"), "A.SESSION");
    EXPECT_EQ(close(), "wrote startup cache, added files: 2 orphaned files: 2 total files: 3 cache hits: 1");
}

TEST_F(StartupCache, NeverServesWhatItCouldNotReadOrWhatChangedMeanwhile)
{
    folder.write("long", std::string(101, 'x'));
    const std::string path = folder.write("raced", "old");
    open();
    EXPECT_EQ(read("long") + read("long"), "unreadableunreadable");

    const int64_t stamp = startup_cache_stamp(path);
    change_secretly("raced", "new");
    touch("raced");
    write_to_startup_cache(path, reinterpret_cast<const unsigned char*>("old"), 3, stamp);
    EXPECT_EQ(read("raced"), "new");

    const unsigned char* data = nullptr;
    uint64_t size = 0;
    ASSERT_TRUE(read_from_startup_cache(path, &data, &size));
    EXPECT_EQ(std::string(data, data + size), "new");
}

TEST_F(StartupCache, KeepsTheReadThatEndsTheStartUp)
{
    folder.write("last", "text");
    open();
    std::string line;
    start_read("last", [&](const std::string&) { line = close(); });
    drain_main_queue();
    EXPECT_THAT(line, testing::HasSubstr("added files: 1"));
}

TEST_F(StartupCache, UsesTheWholeEntriesOfAShortBody)
{
    cache_files({ "a", "b" });
    std::string body = *unpack_container(magic, folder.read("Startup.cache"));
    body.pop_back();
    folder.write("Startup.cache", *pack_container(magic, body));

    open();
    EXPECT_EQ(read("a") + read("b"), "ab");
    EXPECT_EQ(close(), "wrote startup cache, added files: 1 orphaned files: 0 total files: 2 cache hits: 1");
}

TEST_F(StartupCache, GivesTheRightTextWhateverTheDamage)
{
    cache_files({ "first", "second" });
    const std::string good = folder.read("Startup.cache");
    const std::string body = *unpack_container(magic, good);

    for (random_input random(1); random.has_time() && !HasFailure();)
    {
        folder.write("Startup.cache", random.damage(good));
        open();
        EXPECT_EQ(read("first") + read("second"), "firstsecond");
        // Under a right checksum, wrong counts and lengths must still do no harm.
        folder.write("Startup.cache", *pack_container(magic, random.damage(body)));
        open();
    }
}

TEST_F(StartupCache, LeavesTheOldFileOnAFullDisk)
{
    cache_files({ "a" });
    const std::string before = folder.read("Startup.cache");
    folder.write("b", "b");
    open();
    read("b");
    {
        const full_disk full(4);
        EXPECT_EQ(close(), "unable to write startup cache to " + cache_file);
    }
    EXPECT_EQ(folder.read("Startup.cache"), before);
}

} // namespace
