#include "base/real_folder.h"
#include "tests/support/temp_dir.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

namespace fs = std::filesystem;

TEST(RealFolder, IsWhereAWriteWouldPutTheFile)
{
    const temp_dir dir;
    const std::string elsewhere = dir.make_dir("elsewhere");
    dir.make_dir("old disk/src");
    fs::create_directory_symlink("old disk", dir / "home");
    fs::create_directory_symlink("../elsewhere", dir / "home/link");
    fs::create_symlink("../elsewhere/not yet", dir / "home/src.c");
    fs::create_symlink("circle", dir / "circle");
    setenv("HOME", (dir / "home").c_str(), 1);

    const std::pair<const char*, std::string> cases[] = {
        { "home/file", "~" },
        { "home/src/file", "~/src" },
        { "old disk/src/file", "~/src" },
        { "home/src/missing/file", "~/src/missing" },
        { "home/link/file", elsewhere },
        { "home/link/missing/file", elsewhere + "/missing" },
        { "home/src.c", elsewhere },
        { "circle/file", dir / "circle" },
        { "file", dir.path() },
    };
    for (const auto& [path, folder] : cases)
        EXPECT_EQ(real_folder(dir / path), folder) << path;

    fs::rename(dir / "old disk", dir / "new disk");
    fs::remove(dir / "home");
    fs::create_directory_symlink("new disk", dir / "home");
    EXPECT_EQ(real_folder(dir / "home/src/file"), "~/src");
}
