#include "tests/support/temp_dir.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/wide_path.h"

#include <gtest/gtest.h>

namespace
{

TEST(WidePath, Splits)
{
    const struct
    {
        zevur::usubstring path, branch, leaf, base, extension, leftmost, as_md;
    } cases[] = {
        { L"/a.d/x.tar.gz", L"/a.d", L"x.tar.gz", L"x.tar", L"gz", L"tar.gz", L"/a.d/x.tar.md" },
        { L"a/b.c/", L"a", L"b.c", L"b", L"c", L"c", L"a/b.md" },
        { L"a.d/b", L"a.d", L"b", L"b", L"", L"", L"a.d/b.md" },
        { L".profile", L"", L".profile", L".profile", L"", L"", L".profile.md" },
        { L"x.", L"", L"x.", L"x", L"", L"", L"x.md" },
        { L"a..b", L"", L"a..b", L"a.", L"b", L"b", L"a..md" },
        { L"", L"", L"", L"", L"", L"", L"" },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(toUtf8(c.path));
        EXPECT_EQ(branch_path(c.path).str(), c.branch.str());
        EXPECT_EQ(leaf_name(c.path).str(), c.leaf.str());
        EXPECT_EQ(base_name(c.path).str(), c.base.str());
        EXPECT_EQ(extension(c.path).str(), c.extension.str());
        EXPECT_EQ(leftmost_extension(c.path).str(), c.leftmost.str());
        EXPECT_EQ(with_extension(c.path, L"md"), c.as_md.str());
    }
}

TEST(WidePath, AsksTheDisk)
{
    const temp_dir folder;
    const std::wstring path = fromUtf8(folder.write("é", "abc"));
    long long size = 0, stamp = 0;
    EXPECT_TRUE(zevur::fileExists(path) && zevur::fileSize(path, size) && zevur::fileWriteTime(path, stamp));
    EXPECT_EQ(size, 3);
    EXPECT_GT(stamp, 0);

    const std::wstring missing = path + L"x";
    EXPECT_FALSE(zevur::fileExists(missing) || zevur::fileSize(missing, size) || zevur::fileWriteTime(missing, stamp));
    EXPECT_EQ(stamp, -1);
}

} // namespace
