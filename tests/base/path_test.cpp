#include "base/path.h"
#include "tests/support/fresh_process.h"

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
    in_fresh_process([] {
        setenv("HOME", "/home/u", 1);
        using row = std::pair<const char*, const char*>;
        for (auto [path, shown] : { row("/home/u/x", "~/x"), row("/home/u2", "~2"), row("/etc", "/etc") })
            EXPECT_EQ(display_path(path), shown);
        for (auto [typed, path] :
             { row("~/x", "/home/u/x"), row("~name/x", "/home/u/name/x"), row("~", "/home/u/"), row("a~", "a~") })
            EXPECT_EQ(convert_from_native_path(typed), path);
    });
}
