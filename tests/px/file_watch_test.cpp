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
    dir.write("a/one", "");
    dir.write("a/two", "");
    std::set<std::string> heard;
    std::list<px_file_watch> watches;
    const auto watch = [&](const std::string& name) {
        watches.emplace_back(dir / name, [&heard, name] { heard.insert(name); });
    };
    for (const char* name : { "fence", "a/one", "a/two", "a/late" })
        watch(name);

    const struct
    {
        const char* change;
        std::function<void()> make;
        std::set<std::string> expected;
    } cases[] = {
        { "write", [&] { dir.write("a/one", "new"); }, { "a/one" } },
        { "read", [&] { dir.read("a/one"); }, {} },
        { "another file", [&] { dir.write("a/three", ""); }, {} },
        { "replace", [&] { fs::rename(dir / "a/three", dir / "a/two"); }, { "a/two" } },
        { "delete", [&] { fs::remove(dir / "a/two"); }, { "a/two" } },
        { "make", [&] { dir.write("a/late", ""); }, { "a/late" } },
        { "replace the folder",
          [&] {
              fs::rename(dir / "a", dir / "b");
              dir.make_dir("a");
          },
          { "a/one", "a/two", "a/late" } },
        { "write elsewhere", [&] { dir.write("b/one", "other"); }, {} },
        { "write in its place", [&] { dir.write("a/one", ""); }, { "a/one" } },
        { "delete the folder", [&] { fs::remove_all(dir / "a"); }, { "a/one", "a/two", "a/late" } },
        { "make it anew", [&] { dir.make_dir("a"); }, { "a/one", "a/two", "a/late" } },
        { "write in the new one", [&] { dir.write("a/one", ""); }, { "a/one" } },
    };
    for (const auto& c : cases)
    {
        c.make();
        dir.write("fence", "");
        EXPECT_TRUE(run_until([&] { return heard.erase("fence") != 0; }));
        EXPECT_EQ(std::exchange(heard, {}), c.expected) << c.change;
    }

    // With news already on their way.
    dir.write("a/late", "new");
    drain_main_queue();
    watches.pop_back();
    dir.write("fence", "");
    EXPECT_TRUE(run_until([&] { return heard.contains("fence"); }));
    EXPECT_FALSE(heard.contains("a/late"));
}
