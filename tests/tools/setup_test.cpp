#include "tests/support/shell.h"
#include "tests/support/source_tree.h"
#include "tests/support/temp_dir.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace fs = std::filesystem;

namespace
{

// A clone that needs the packages "absent" and "present", on a machine whose programs are scripts of the test.
class SetupScript : public testing::Test
{
protected:
    SetupScript()
    {
        clone.write("tools/packages.txt", "# A comment\n\nabsent\npresent\n");
        for (const char* script : { "test", "tools/setup" })
            fs::copy_file(source_tree_path(script), clone / script);
        program("id", "echo 0");
        program("sudo", "exit 1");
        program("dpkg-query", "echo installed present; echo config-files absent");
        program("apt-get", "echo 'Temporary failure resolving'; exit 100");
    }

    void program(const std::string& name, const std::string& script) const
    {
        fs::permissions(clone.write("bin/" + name, "#!/bin/sh\n" + script + "\n"), fs::perms::owner_all);
    }
    shell_result run(const std::string& command) const
    {
        return run_shell("cd " + shell_word(clone.path()) + " && PATH=\"$PWD/bin:$PATH\" TMPDIR=. " + command);
    }

    const temp_dir clone;
};

} // namespace

TEST_F(SetupScript, SaysThatRightsAreMissing)
{
    program("id", "echo 1000");
    EXPECT_EQ(run("./test"), (shell_result{ 1, "setup: root or sudo is needed to install these packages: absent\n" }));
}

TEST_F(SetupScript, SaysThatTheNetworkIsMissing)
{
    const shell_result result = run("./test");
    EXPECT_EQ(result.exit_status, 1);
    EXPECT_THAT(result.output, testing::MatchesRegex("Installing: absent\nsetup: [^\n]*network[^\n]*\\.log\n"));
}

TEST_F(SetupScript, NamesSelectTheTests)
{
    program("dpkg-query", "echo installed present; echo installed absent");
    program("cmake", "");
    program("ctest", "printf '[%s]' \"$@\"");
    EXPECT_THAT(run("./test Path 'a b'").output, testing::EndsWith("[--tests-regex][Path|a b]"));
    EXPECT_THAT(run("./test").output, testing::Not(testing::HasSubstr("regex")));
}
