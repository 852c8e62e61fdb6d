#include "application/shell/package_setup.h"

#include "application/plugins/python_runtime.h"
#include "tests/support/full_disk.h"
#include "tests/support/shell.h"
#include "tests/support/source_tree.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace fs = std::filesystem;
using testing::AllOf;
using testing::HasSubstr;

namespace
{

class PackageSetup : public testing::Test
{
protected:
    static void SetUpTestSuite() { python_init("", source_tree_path("application/python").c_str()); }

    PackageSetup()
    {
        dir.make_dir("shipped");
        dir.make_dir("data/Installed Packages");
    }

    // The files are names and contents in turn.
    void pack(const std::string& archive, const std::string& files) const
    {
        const std::string script = "import sys, zipfile\n"
                                   "with zipfile.ZipFile(sys.argv[1], 'w') as z:\n"
                                   "    for name, text in zip(sys.argv[2::2], sys.argv[3::2]): z.writestr(name, text)";
        ASSERT_EQ(run_shell("/usr/bin/python3 -c " + shell_word(script) + ' ' +
                            shell_word(dir / archive + ".corvane-package") + ' ' + files),
                  shell_result{ 0 });
    }

    bool is_due() const { return should_run_package_setup(dir / "shipped", dir / "data"); }
    bool run() { return run_package_setup(dir / "shipped", dir / "data", &output); }

    // Such as "A/x=1 B/y=2".
    std::string files_below(const std::string& folder) const
    {
        std::set<std::string> files;
        for (const auto& entry : fs::recursive_directory_iterator(dir / folder))
            if (const std::string name = fs::relative(entry.path(), dir / folder); entry.is_regular_file())
                files.insert(name + '=' + dir.read(folder + '/' + name));
        std::string all;
        for (const std::string& file : files)
            all += (all.empty() ? "" : " ") + file;
        return all;
    }

    const temp_dir dir;
    std::string output;
};

} // namespace

TEST_F(PackageSetup, AnUpgradeReplacesOnlyWhatTheArchiveBroughtAndKeepsThat)
{
    pack("shipped/A", "same 1 changed 1 sub/dropped 1");
    ASSERT_TRUE(is_due());
    ASSERT_TRUE(run()) << output;
    EXPECT_FALSE(is_due());
    EXPECT_TRUE(fs::is_directory(dir / "data/Packages/User"));

    dir.write("data/Packages/A/changed", "by hand");
    dir.write("data/Packages/A/mine", "kept");
    pack("shipped/A", "same 1 changed 2");
    ASSERT_TRUE(is_due());
    ASSERT_TRUE(run()) << output;

    EXPECT_FALSE(is_due());
    EXPECT_EQ(files_below("data/Packages"), "A/changed=2 A/mine=kept A/same=1");
    const std::string stamp = fs::directory_iterator(dir / "data/Backup")->path().filename();
    EXPECT_EQ(files_below("data/Backup/" + stamp), "A/changed=by hand A/sub/dropped=1");
}

TEST_F(PackageSetup, BringsBackFoldersThatHaveGone)
{
    pack("shipped/A", "x 1");
    pack("shipped/B", "y 1");
    ASSERT_TRUE(run()) << output;
    for (const char* lost : { "data/Packages/User", "data/Packages/A", "data/Packages" })
    {
        fs::remove_all(dir / lost);
        EXPECT_TRUE(is_due() && run()) << lost << output;
        EXPECT_TRUE(fs::is_directory(dir / "data/Packages/User"));
        EXPECT_EQ(files_below("data/Packages"), "A/x=1 B/y=1");
        EXPECT_FALSE(is_due());
    }
}

TEST_F(PackageSetup, AFileAndAFolderMayTradePlaces)
{
    const auto files_after = [this](const char* archive) {
        pack("shipped/A", archive);
        EXPECT_TRUE(is_due() && run()) << output;
        return files_below("data/Packages");
    };
    EXPECT_EQ(files_after("a 1 b/a 1 b/b 1 b/c/d 1"), "A/a=1 A/b/a=1 A/b/b=1 A/b/c/d=1");
    dir.write("data/Packages/A/b/mine", "in the way");
    dir.write("data/Packages/A/c", "mine");
    EXPECT_EQ(files_after("a/a 2 a/b/c 2 b 2"), "A/a/a=2 A/a/b/c=2 A/b=2 A/c=mine");
    EXPECT_EQ(files_after("a 3 b/b 3 c/d 3"), "A/a=3 A/b/b=3 A/c/d=3");
    EXPECT_THAT(files_below("data/Backup"), AllOf(HasSubstr("A/b/mine=in the way"), HasSubstr("A/c=mine")));
}

TEST_F(PackageSetup, AFullDiskLeavesThePackageAsItWas)
{
    pack("shipped/A", "a 1 b 1");
    ASSERT_TRUE(run()) << output;
    pack("shipped/A", "a 2 b " + std::string(5000, '2'));
    {
        const full_disk full(1000);
        EXPECT_FALSE(run());
    }
    EXPECT_THAT(output, HasSubstr("A.corvane-package: [Errno 27] File too large"));
    EXPECT_EQ(files_below("data/Packages"), "A/a=1 A/b=1");
    EXPECT_FALSE(fs::exists(dir / "data/Backup"));
    EXPECT_TRUE(is_due());
}

TEST_F(PackageSetup, TheUsersArchiveWinsUntilItIsRemoved)
{
    pack("shipped/A", "x shipped");
    pack("data/Installed Packages/A", "x own");
    pack("data/Installed Packages/B", "y own");
    pack("data/Installed Packages/User", "z never");
    for (int start = 0; start < 2; ++start)
        ASSERT_TRUE(is_due() && run()) << output;
    EXPECT_EQ(files_below("data/Packages"), "A/x=own B/y=own");
    EXPECT_FALSE(fs::exists(dir / "data/Backup"));

    fs::remove_all(dir / "data/Installed Packages");
    ASSERT_TRUE(is_due() && run()) << output;
    EXPECT_EQ(files_below("data/Packages"), "A/x=shipped");
    EXPECT_FALSE(is_due());
}

TEST_F(PackageSetup, BadArchivesAreNamedAndCostNoOther)
{
    dir.write("shipped/A.corvane-package", "no archive");
    pack("shipped/B", "fine 1 ../../escaped 1");
    pack("shipped/C", "x 1");

    EXPECT_FALSE(run());
    EXPECT_THAT(output, HasSubstr("A.corvane-package: File is not a zip file"));
    EXPECT_THAT(output, HasSubstr("B.corvane-package: \"../../escaped\" leads out"));
    EXPECT_EQ(files_below("data/Packages"), "C/x=1");
    EXPECT_FALSE(fs::exists(dir / "data/escaped"));
}
