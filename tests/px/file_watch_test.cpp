#include "px/file_watch.h"

#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <list>
#include <set>

namespace fs = std::filesystem;

TEST(FileWatch, TellsThoseWhoseFileOrFolderHasChanged)
{
    const temp_dir dir;
    dir.make_dir("root/a");
    dir.write("root/a/one", "");
    dir.write("root/a/two", "");
    std::set<std::string> heard;
    std::list<px_file_watch> watches;
    const auto watch = [&](const std::string& name) {
        watches.emplace_back(dir / name, [&heard, name] { heard.insert(name); });
    };
    for (const char* name : { "fence", "root/a/one", "root/a/two", "root/b/c/late" })
        watch(name);

    const struct
    {
        const char* change;
        std::function<void()> make;
        std::set<std::string> expected;
    } cases[] = {
        { "write", [&] { dir.write("root/a/one", "new"); }, { "root/a/one" } },
        { "read", [&] { dir.read("root/a/one"); }, {} },
        { "another file", [&] { dir.write("root/a/three", ""); }, {} },
        { "replace", [&] { fs::rename(dir / "root/a/three", dir / "root/a/two"); }, { "root/a/two" } },
        { "delete", [&] { fs::remove(dir / "root/a/two"); }, { "root/a/two" } },
        { "move the folder", [&] { fs::rename(dir / "root/a", dir / "moved"); }, { "root/a/one", "root/a/two" } },
        { "write elsewhere", [&] { dir.write("moved/one", "other"); }, {} },
        { "link in its place",
          [&] { fs::create_directory_symlink(dir / "moved", dir / "root/a"); },
          { "root/a/one", "root/a/two" } },
        { "write through the link", [&] { dir.write("moved/one", "new"); }, { "root/a/one" } },
        { "move where the link leads",
          [&] { fs::rename(dir / "moved", dir / "away"); },
          { "root/a/one", "root/a/two" } },
        { "move it back", [&] { fs::rename(dir / "away", dir / "moved"); }, { "root/a/one", "root/a/two" } },
        { "make missing folders",
          [&] {
              dir.make_dir("root/b/c");
              dir.write("root/b/c/late", "");
          },
          { "root/b/c/late" } },
        { "write there", [&] { dir.write("root/b/c/late", "new"); }, { "root/b/c/late" } },
        { "move a folder above",
          [&] { fs::rename(dir / "root", dir / "old"); },
          { "root/a/one", "root/a/two", "root/b/c/late" } },
        { "move it back and away",
          [&] {
              fs::rename(dir / "old", dir / "root");
              fs::rename(dir / "root", dir / "old");
          },
          { "root/a/one", "root/a/two", "root/b/c/late" } },
    };
    for (const auto& c : cases)
    {
        c.make();
        // News of a folder takes a turn for each one below it.
        for (int turn = 0; turn < 4; turn++)
        {
            dir.write("fence", "");
            EXPECT_TRUE(run_until([&] { return heard.erase("fence") != 0; }));
        }
        EXPECT_EQ(std::exchange(heard, {}), c.expected) << c.change;
    }

    // With news already on their way.
    fs::rename(dir / "old", dir / "root");
    drain_main_queue();
    watches.pop_back();
    watch("last");
    dir.write("last", "");
    EXPECT_TRUE(run_until([&] { return heard.contains("last"); }));
    EXPECT_FALSE(heard.contains("root/b/c/late"));
}
