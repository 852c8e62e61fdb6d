#include "base/directory_scan.h"
#include "base/path.h"
#include "tests/support/temp_dir.h"

#include <filesystem>
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(DirectoryScan, ListsOneFolderWithItsBrokenLinks)
{
    const temp_dir dir;
    dir.write("file", "abc");
    dir.make_dir(".hidden");
    std::filesystem::create_symlink("nowhere", dir / "broken");

    memory_arena arena(4096);
    std::vector<file_info> entries;
    scan_single_dir(dir / "missing", &entries, &arena);
    scan_single_dir(dir.path(), &entries, &arena);
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_TRUE(std::ranges::is_sorted(entries, cmp_inode));

    std::ranges::sort(entries, cmp_file_info);
    EXPECT_EQ(entries[0].flags, file_info::directory | file_info::hidden);
    EXPECT_EQ(entries[1].name, "broken");
    EXPECT_EQ(entries[1].size, -1);
    EXPECT_EQ(entries[2].size, 3);
}

TEST(DirectoryScan, DescendsOnceIntoEveryFolderThatTheFilterAllows)
{
    const temp_dir dir;
    for (const char* name : { "B.TXT", "a.txt", "c.md", "sub/d.txt", "skipped/e.txt" })
        dir.write(name, "");
    std::filesystem::create_directory_symlink("..", dir / "sub/circle");

    const auto scan = [&](bool recursive, bool (*filter)(const file_info*, void*)) {
        memory_arena arena(4096);
        std::vector<file_info> entries;
        scan_dir(dir / "", "*.txt", recursive, filter, nullptr, &entries, &arena);
        std::vector<std::string> names;
        for (const file_info& entry : entries)
            names.push_back(make_relative_path(dir.path(), entry.name).str());
        return names;
    };
    EXPECT_THAT(scan(false, nullptr), ElementsAre("a.txt", "B.TXT"));
    EXPECT_THAT(scan(true, nullptr), ElementsAre("a.txt", "B.TXT", "skipped/e.txt", "sub/d.txt"));
    EXPECT_THAT(scan(true, [](const file_info* folder, void*) { return leaf_name(folder->name) != "skipped"; }),
                ElementsAre("a.txt", "B.TXT", "sub/d.txt"));
}
