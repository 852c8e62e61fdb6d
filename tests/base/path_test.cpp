#include "base/path.h"

#include <gtest/gtest.h>

TEST(Path, Decomposes)
{
    const struct
    {
        const char *path, *branch, *leaf, *base, *extension, *as_md;
    } cases[] = {
        { "/a/b/c.tar.gz", "/a/b", "c.tar.gz", "c.tar", "gz", "/a/b/c.tar.md" },
        { "dir/", "", "dir", "dir", "", "dir.md" },
        { "a.d/.profile", "a.d", ".profile", ".profile", "", "a.d/.profile.md" },
        { "file.", "", "file.", "file", "", "file.md" },
        { "/x.y/", "", "x.y", "x", "y", "/x.md" },
        { "/", "", "", "", "", "" },
        { "", "", "", "", "", "" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(branch_path(c.path), c.branch);
        EXPECT_EQ(leaf_name(c.path), c.leaf);
        EXPECT_EQ(base_name(c.path), c.base);
        EXPECT_EQ(extension(c.path), c.extension);
        EXPECT_EQ(with_extension(c.path, "md"), c.as_md);
    }
}

TEST(Path, Compresses)
{
    const std::pair<const char*, const char*> cases[] = {
        { "/a/./b/../c/", "/a/c/" },
        { "a//b", "a/b" },
        { "a///b", "a//b" },
        { ".", "" },
        { "../a", "a" },
        { "/..", "" },
    };
    string_buffer buffer("old");
    for (auto [path, expected] : cases)
        EXPECT_EQ(compress_path(path, &buffer), expected) << path;
}

TEST(Path, AFullPathNeverLeavesTheRoot)
{
    const struct
    {
        const char *base, *path, *expected;
    } cases[] = {
        { "/base", "../x", "/x" }, { "/base", "/abs/./y", "/abs/y" },
        { "/home", "..", "/" },    { "/home", "../../../etc/x", "/etc/x" },
        { "/", "x", "/x" },        { "/home", "/", "/" },
        { "", "x", "/x" },         { "relative", "x/", "relative/x/" },
    };
    for (auto& c : cases)
        EXPECT_EQ(make_full_path(c.base, c.path), c.expected) << c.base << " " << c.path;
}

TEST(Path, IsRelativeOnlyBelowTheBase)
{
    EXPECT_EQ(make_relative_path("/a", "/a/b/c"), "b/c");
    for (const char* elsewhere : { "/ab/c", "/a", "/A/b" })
        EXPECT_EQ(make_relative_path("/a", elsewhere), elsewhere);
    EXPECT_EQ(make_relative_path("", "/a"), "/a");
}

TEST(Path, CaseOrdersButDoesNotUnite)
{
    EXPECT_EQ(compare_path("README", "readme"), 0);
    EXPECT_TRUE(path_less("README", "readme"));
    EXPECT_FALSE(path_less("readme", "README"));
    EXPECT_TRUE(path_less("a", "B"));
}

// The home folder is read once, so this takes a fresh process.
TEST(Path, TildeIsTheHomeFolder)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto print_conversions = [] {
        setenv("HOME", "/home/u", 1);
        for (const char* path : { "/home/u/x", "/home/u2", "/etc" })
            std::cerr << display_path(path) << " ";
        for (const char* path : { "~/x", "~name/x", "~", "a~" })
            std::cerr << convert_from_native_path(path) << " ";
        std::_Exit(0);
    };
    EXPECT_EXIT(print_conversions(), testing::ExitedWithCode(0), "^~/x ~2 /etc /home/u/x /home/u/name/x /home/u/ a~ $");
}
