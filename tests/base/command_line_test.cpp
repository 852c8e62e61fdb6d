#include "base/command_line.h"
#include "base/file.h"
#include "base/path.h"
#include "tests/support/temp_dir.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{

command_line parse_in(const std::string& directory, std::vector<std::string> arguments)
{
    std::vector<char*> argv = { nullptr };
    for (std::string& argument : arguments)
        argv.push_back(argument.data());

    const std::string previous = get_current_directory();
    set_current_directory(directory.c_str());
    command_line cl;
    parse_command_line(int(argv.size()), argv.data(), &cl);
    set_current_directory(previous.c_str());
    return cl;
}

command_line parse_in_usr(std::vector<std::string> arguments)
{
    return parse_in("/usr", std::move(arguments));
}

} // namespace

TEST(CommandLine, Parses)
{
    const std::pair<std::vector<std::string>, command_line> cases[] = {
        { { "-nw", "a.txt:3" }, { .files = { "/usr/a.txt:3" }, .new_window_requested = true, .wait_for_close = true } },
        { { "-ab", "-ds" }, { .debug = true, .add_to_window = true, .background = true, .stay = true } },
        { { "-h", "--version" }, { .show_help = true, .show_version = true } },
        { { "--help", "-xv" }, { .show_help = true, .show_version = true } },
        { { "--multiinstance", "--debug", "--new-window", "--add", "--wait", "--background", "--stay" },
          { {}, {}, {}, true, false, true, true, true, true, true } },
        { { "--unknown", "-xyz", "-psn_0_1", "", "--project" }, {} },
        { { "-w", "--", "--command", "exec", "-n", "-", "--", "p.corvane-project" },
          { .files = { "/usr/--command", "/usr/exec", "/usr/-n", "/usr/-", "/usr/--" },
            .projects = { "/usr/p.corvane-project" },
            .wait_for_close = true } },
        { { "--command", "-n", "--file", "--add", "-" }, { .files = { "/usr/--add", "-" }, .commands = { "-n" } } },
        { { "x.corvane-project/", "--project", "p", "--file", "y.corvane-project" },
          { .files = { "/usr/y.corvane-project" }, .projects = { "/usr/x.corvane-project", "/usr/p" } } },
        { { "/", ".", "..", "../../../x", "dir/", "\xFF" },
          { .files = { "/", "/usr", "/", "/x", "/usr/dir", "/usr/\xFF" } } },
        { { "~/notes" }, { .files = { make_full_path("/usr", convert_from_native_path("~/notes")) } } },
    };
    for (auto& [arguments, expected] : cases)
        EXPECT_EQ(parse_in_usr(arguments), expected) << testing::PrintToString(arguments);
}

// As when a shell has written out "*".
TEST(CommandLine, RunsNoCommandThatIsOnlyTheNamesOfTwoFiles)
{
    const temp_dir dir;
    dir.write("--command", "");
    dir.make_dir("folder");
    std::filesystem::create_symlink("nowhere", dir / "exec {}");
    for (const std::string value : { "folder", "exec {}" })
        EXPECT_EQ(parse_in(dir.path(), { "--command", value }), command_line{ .files = { dir / value } });

    EXPECT_EQ(parse_in(dir.path(), { "--command", "exit" }), command_line{ .commands = { "exit" } });
    delete_file((dir / "--command").c_str());
    EXPECT_EQ(parse_in(dir.path(), { "--command", "folder" }), command_line{ .commands = { "folder" } });
}

TEST(CommandLine, TakesTheNameOfAFileAsItStands)
{
    const temp_dir dir;
    dir.write("~notes", "");
    dir.write("~/notes", "");
    const command_line expected{ .files = { dir / "~notes", dir / "~/notes" } };
    EXPECT_EQ(parse_in(dir.path(), { "~notes", "~/notes" }), expected);
}

TEST(CommandLine, TravelsWithoutWhatOnlyTheHelperNeeds)
{
    command_line sent = parse_in_usr({ "/f", "--project", "/p", "--command", "c", "-nwv", "-bs" });
    string_buffer blob("old");
    serialise_command_line(&sent, &blob);
    EXPECT_EQ(blob.str(), "\5\0\0\0\1\0\0\0\2\0\0\0/f\1\0\0\0\2\0\0\0/p\1\0\0\0\1\0\0\0c\0\1\1\0\1\0\1"s);

    command_line received;
    ASSERT_TRUE(deserialise_command_line(blob.size(), blob.data(), &received));
    sent.background = sent.stay = false;
    EXPECT_EQ(received, sent);

    command_line cut;
    ASSERT_TRUE(deserialise_command_line(14, blob.data(), &cut));
    EXPECT_EQ(cut, command_line{ .files = { "/f" } });

    blob.data()[0] = 4;
    EXPECT_FALSE(deserialise_command_line(blob.size(), blob.data(), &cut));
    EXPECT_FALSE(deserialise_command_line(0, nullptr, &cut));
}

TEST(CommandLine, AnAbsurdSizeIsRefused)
{
    for (const std::string& projects : { "\xFF\xFF\xFF\x7F"s, "\xFF\xFF\xFF\xFF"s, "\1\0\0\0\0\0\0\x7F/p"s })
    {
        const std::string blob = "\5\0\0\0\1\0\0\0\2\0\0\0/f"s + projects;
        command_line received;
        EXPECT_FALSE(deserialise_command_line(blob.size(), blob.data(), &received));
        EXPECT_EQ(received, command_line{});
    }
}
