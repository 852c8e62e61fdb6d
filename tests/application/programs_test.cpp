#include "tests/support/shell.h"
#include "tests/support/source_tree.h"
#include "tests/support/temp_dir.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace fs = std::filesystem;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace
{

const std::string programs = CORVANE_PROGRAMS_DIR "/";

class Programs : public testing::Test
{
protected:
    shell_result run(const std::string& program, const std::string& arguments) const
    {
        return run_shell("DISPLAY= HOME=" + shell_word(dir / "home") + " " + shell_word(program) + " " + arguments);
    }

    // What a copy of the editor in that folder logs until it finds that there is no display.
    std::string start_editor_in(const std::string& folder) const
    {
        const std::string editor = dir.make_dir(folder) + "/corvane_text";
        fs::copy_file(programs + "corvane_text", editor, fs::copy_options::skip_existing);
        const shell_result result = run(editor, "--debug");
        EXPECT_EQ(result.exit_status, 1);
        EXPECT_THAT(result.output, HasSubstr("Unable to init px\n"));
        return result.output;
    }

    const temp_dir dir;
};

} // namespace

TEST_F(Programs, AnswerHelpAndVersionWithoutTouchingAnything)
{
    for (const std::string name : { "corv", "corvane_text" })
    {
        SCOPED_TRACE(name);
        EXPECT_EQ(run(programs + name, "--unknown -v"), (shell_result{ 0, "Corvane Text 2 Build 2221\n" }));

        const shell_result help = run(programs + name, "--version --help");
        EXPECT_EQ(help.exit_status, 0);
        EXPECT_THAT(help.output, StartsWith("Corvane Text 2 Build 2221\n\nUsage: " + name + " [arguments] [files] "));
        EXPECT_THAT(help.output, HasSubstr("\n   or: " + name + " [arguments] -               edit stdin\n"));
        EXPECT_THAT(help.output, EndsWith("open at a specific\nlocation.\n\n\n"));
    }
    EXPECT_EQ(run(programs + "corvane_text", "--debug --command --test"), (shell_result{ 0, "" }));
    EXPECT_TRUE(fs::is_empty(dir.path()));
}

TEST_F(Programs, TheEditorMakesItsDataDirectoryInTheHomeFolder)
{
    dir.write("bin/Data", "a file of this name does not count");
    const std::string data = dir / "home/.config/Corvane Text 2";
    const std::string log = start_editor_in("bin");
    EXPECT_THAT(log, HasSubstr(" startup, version: 2221 linux x64 channel: stable\n"));
    EXPECT_THAT(log, HasSubstr(" executable: " + dir / "bin/corvane_text\n"));
    EXPECT_THAT(log, HasSubstr(" packages path: " + data + "/Packages\n"));
    EXPECT_TRUE(fs::is_directory(data + "/Settings") && fs::is_directory(data + "/Installed Packages"));

    fs::rename(data, dir / "moved");
    fs::create_directory_symlink(dir / "moved", data);
    EXPECT_THAT(start_editor_in("bin"), HasSubstr(" settings path: " + dir / "moved/Settings\n"));
}

TEST_F(Programs, ADevelopmentBuildAndADataFolderKeepTheirDataApart)
{
    const std::string log = start_editor_in("build/x64");
    EXPECT_THAT(log, HasSubstr(" packages path: " + source_tree_path("packages") + "\n"));
    EXPECT_THAT(log, HasSubstr(" settings path: " + dir / "home/.config/Corvane Text 2 Development/Settings\n"));

    dir.make_dir("build/x64/Data");
    EXPECT_THAT(start_editor_in("build/x64"), HasSubstr(" settings path: " + dir / "build/x64/Data/Settings\n"));
}
