#include "px/directory_watch.h"

#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <set>
#include <sys/stat.h>
#include <utility>

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace
{
int examined_entries = 0;
}

// Takes the place of the system's.
extern "C" int lstat(const char* path, struct stat* status) noexcept
{
    ++examined_entries;
    return fstatat(AT_FDCWD, path, status, AT_SYMLINK_NOFOLLOW);
}

namespace
{
struct DirectoryWatch : testing::Test
{
    DirectoryWatch()
    {
        dir.make_dir("root/a/b");
        dir.make_dir("elsewhere");
        dir.write("root/a/file", "old");
        fence_watch = px_watch_dir(aged("fence").c_str(), hear, this);
    }
    ~DirectoryWatch() override
    {
        cancel();
        px_cancel_watch(fence_watch);
    }

    static void hear(const char* path, bool recursive, void* user)
    {
        auto* self = static_cast<DirectoryWatch*>(user);
        self->heard.insert(std::string(path).substr(self->dir.path().size() + 1) + (recursive ? "/**" : ""));
    }

    // A folder that has not changed for a while.
    std::string aged(const char* name)
    {
        fs::last_write_time(dir.make_dir(name), fs::file_time_type::clock::now() - 1h);
        return dir / name;
    }

    void watch_tree()
    {
        watch = px_watch_dir(aged("root").c_str(), hear, this);
        px_watch_advise_subdir(watch, aged("root/a").c_str());
        px_watch_advise_subdir(watch, aged("root/a/b").c_str());
    }

    void cancel()
    {
        if (watch)
            px_cancel_watch(std::exchange(watch, nullptr));
    }

    // All reports about what has happened so far: a change in another watch comes after them.
    std::set<std::string> reports()
    {
        dir.write("fence/post", "");
        EXPECT_TRUE(run_until([&] { return heard.erase("fence") != 0; }));
        return std::exchange(heard, {});
    }

    temp_dir dir;
    px_watch_t* watch = nullptr;
    px_watch_t* fence_watch;
    std::set<std::string> heard;
};
} // namespace

TEST_F(DirectoryWatch, ReportsTheFolderOfEveryKindOfChange)
{
    watch_tree();
    EXPECT_THAT(reports(), ElementsAre());

    const std::string file = dir / "root/a/file";
    const struct
    {
        const char* change;
        std::function<void()> make;
        std::set<std::string> expected;
    } cases[] = {
        { "write", [&] { dir.write("root/a/file", "new"); }, { "root/a" } },
        { "read", [&] { dir.read("root/a/file"); }, {} },
        { "mode", [&] { fs::permissions(file, fs::perms::owner_all); }, { "root/a" } },
        { "folder", [&] { dir.make_dir("root/new"); }, { "root" } },
        { "not advised", [&] { dir.write("root/new/file", ""); }, {} },
        { "symbolic link", [&] { fs::create_symlink("nowhere", dir / "root/link"); }, { "root" } },
        { "hard link", [&] { fs::create_hard_link(file, dir / "root/twin"); }, { "root" } },
        { "move", [&] { fs::rename(file, dir / "root/a/b/file"); }, { "root/a", "root/a/b" } },
        { "delete", [&] { fs::remove(dir / "root/a/b/file"); }, { "root/a/b" } },
    };
    for (auto& c : cases)
    {
        c.make();
        EXPECT_EQ(reports(), c.expected) << c.change;
    }
}

TEST_F(DirectoryWatch, ANewFileCountsOnceItIsWritten)
{
    watch_tree();
    std::ofstream file(dir / "root/new");
    EXPECT_THAT(reports(), ElementsAre());
    file.close();
    EXPECT_THAT(reports(), ElementsAre("root"));
}

// On a slow disk, each look would hold up the keys.
TEST_F(DirectoryWatch, DoesNotLookAtEachOfManyNewFiles)
{
    watch_tree();
    reports();
    for (int i = 0; i < 100; ++i)
        std::ofstream(dir / ("root/new " + std::to_string(i))) << "text";
    examined_entries = 0;
    EXPECT_THAT(reports(), ElementsAre("root"));
    EXPECT_EQ(examined_entries, 0);
}

TEST_F(DirectoryWatch, LinksAreReportedUnderTheirOwnPaths)
{
    fs::create_directory_symlink(aged("elsewhere"), dir / "link");
    fs::create_directory_symlink(".", dir / "elsewhere/self");
    aged("elsewhere");
    watch = px_watch_dir((dir / "link/").c_str(), hear, this);
    px_watch_advise_subdir(watch, (dir / "link/self").c_str());

    dir.write("elsewhere/file", "");
    EXPECT_THAT(reports(), ElementsAre("link", "link/self"));

    fs::remove(dir / "elsewhere/self");
    fs::create_directory_symlink(dir / "root", dir / "elsewhere/self");
    reports();
    dir.write("root/file", "");
    EXPECT_THAT(reports(), ElementsAre("link/self"));
}

TEST_F(DirectoryWatch, AFolderThatHasJustChangedIsReportedOnce)
{
    dir.make_dir("root/fresh");
    watch_tree();
    // Ahead of the clock, so that it stays recent however slow the machine is.
    fs::last_write_time(dir / "root/fresh", fs::file_time_type::clock::now() + 1min);
    reports();

    px_watch_advise_subdir(watch, (dir / "root/fresh").c_str());
    EXPECT_THAT(reports(), ElementsAre("root/fresh"));
    px_watch_advise_subdir(watch, (dir / "root/fresh").c_str());
    EXPECT_THAT(reports(), ElementsAre());
}

// Whoever lists them changes them, and their links lead to all files that are open.
TEST_F(DirectoryWatch, HearsNothingOfFoldersInProc)
{
    std::ofstream log(dir / "elsewhere/log");
    fs::create_directory_symlink("/proc/self/fd", dir / "root/link");
    watch_tree();
    px_watch_advise_subdir(watch, (dir / "root/link").c_str());
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(dir / "root/link"))
        names.push_back(entry.path().filename());
    px_watch_advise_links(watch, (dir / "root/link").c_str(), names);
    log << "text";
    log.close();
    EXPECT_THAT(reports(), ElementsAre());
}

TEST_F(DirectoryWatch, FollowsPathsAndNotFolders)
{
    watch_tree();
    fs::rename(dir / "root/a", dir / "elsewhere/a");
    EXPECT_THAT(reports(), ElementsAre("root"));
    dir.write("elsewhere/a/b/file", "");
    EXPECT_THAT(reports(), ElementsAre());

    dir.make_dir("root/a/b");
    EXPECT_THAT(reports(), ElementsAre("root", "root/a", "root/a/b"));

    fs::remove_all(dir / "root/a");
    dir.make_dir("root/a/b");
    reports();
    dir.write("root/a/b/file", "");
    EXPECT_THAT(reports(), ElementsAre("root/a/b"));
}

TEST_F(DirectoryWatch, WaitsForARootThatComesAndGoes)
{
    watch = px_watch_dir((dir / "elsewhere/x/y/late").c_str(), hear, this);
    dir.write("elsewhere/file", "");
    dir.make_dir("elsewhere/x");
    EXPECT_THAT(reports(), ElementsAre());

    const std::function<void()> changes[] = {
        [&] { dir.make_dir("elsewhere/x/y/late"); },
        [&] { dir.write("elsewhere/x/y/late/file", ""); },
        [&] { fs::remove_all(dir / "elsewhere"); },
        [&] { dir.make_dir("elsewhere/x/y/late"); },
        [&] { fs::rename(dir / "elsewhere/x/y/late", dir / "moved"); },
        [&] { fs::rename(dir / "moved", dir / "elsewhere/x/y/late"); },
    };
    for (auto& change : changes)
    {
        change();
        EXPECT_THAT(reports(), ElementsAre("elsewhere/x/y/late")) << &change - changes;
    }
}

TEST_F(DirectoryWatch, AnOverflowAsksForTheWholeTree)
{
    int queue_size = 0;
    std::ifstream("/proc/sys/fs/inotify/max_queued_events") >> queue_size;
    if (queue_size == 0 || queue_size > 1'000'000)
        GTEST_SKIP() << "the system's queue cannot be filled";

    // In turns, since equal events that follow one another become one.
    const std::string files[] = { dir.write("root/a/one", ""), dir.write("root/a/two", "") };
    watch_tree();
    for (int i = 0; i <= queue_size; ++i)
        fs::permissions(files[i % 2], fs::perms::owner_all);
    EXPECT_TRUE(run_until([&] { return heard.contains("root/**"); }));
}

TEST_F(DirectoryWatch, CancellingSilencesOnlyThatWatch)
{
    static int calls;
    calls = 0;
    const auto cancel_self = [](const char*, bool, void* self) {
        ++calls;
        px_cancel_watch(*static_cast<px_watch_t**>(self));
    };
    px_watch_t* other = px_watch_dir(aged("root").c_str(), cancel_self, &other);
    px_watch_advise_subdir(other, aged("root/a").c_str());
    watch_tree();

    dir.write("root/file", "");
    dir.write("root/a/file", "");
    reports();
    EXPECT_EQ(calls, 1);

    dir.write("root/file", "");
    EXPECT_THAT(reports(), ElementsAre("root"));

    // With a report already on its way.
    dir.write("root/file", "");
    drain_main_queue();
    cancel();
    heard.clear();
    EXPECT_THAT(reports(), ElementsAre());
}
