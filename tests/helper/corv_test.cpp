#include "base/command_line.h"
#include "base/editor_request.h"
#include "base/editor_socket.h"
#include "base/file.h"
#include "tests/support/shell.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <future>
#include <poll.h>

namespace fs = std::filesystem;
using testing::HasSubstr;

namespace
{

void wait_until_readable(const unique_fd& socket)
{
    pollfd wanted = { socket.get(), POLLIN, 0 };
    ASSERT_EQ(poll(&wanted, 1, 60'000), 1);
}

// A copy of the helper without an editor beside it. The test answers in the editor's place.
class Corv : public testing::Test
{
protected:
    Corv() { fs::copy_file(CORV, dir / "corv"); }

    // The command line calls it as "corv".
    std::future<shell_result> start(const std::string& command) const
    {
        return std::async(std::launch::async, run_shell,
                          "unset DISPLAY; export HOME=" + shell_word(dir.path()) + "; corv() { PATH=/nowhere " +
                              shell_word(dir / "corv") + " \"$@\"; }; " + command);
    }

    void listen() { listener = listen_as_editor(dir.make_dir(".config/Corvane Text 2")); }

    command_line receive()
    {
        wait_until_readable(listener);
        connection = accept_own_user(listener.get());
        wait_until_readable(connection);
        std::string message(4096, '\0');
        message.resize(size_t(read(connection.get(), message.data(), message.size())));

        command_line received;
        EXPECT_EQ(decode_request(message, &request), request_state::complete);
        EXPECT_TRUE(deserialise_command_line(request.blob.size(), request.blob.data(), &received));
        EXPECT_TRUE(write_fully(connection.get(), &request_taken, sizeof request_taken));
        return received;
    }

    void close_files_and_quit(int count)
    {
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE(write_fully(connection.get(), &request.id, sizeof request.id));
        connection.close();
    }

    void install_editor(const std::string& script) const
    {
        fs::permissions(dir.write("corvane_text", "#!/bin/sh\n" + script), fs::perms::owner_all);
    }

    const temp_dir dir;
    unique_fd listener, connection;
    editor_request request;
};

} // namespace

TEST_F(Corv, SucceedsOnlyWhenTheEditorHasClosedItsFiles)
{
    listen();
    for (auto [closed_files, exit_status] : { std::pair(2, 0), std::pair(1, 1) })
    {
        auto helper = start("corv --wait /a /b");
        EXPECT_EQ(receive(), (command_line{ .files = { "/a", "/b" }, .wait_for_close = true }));
        close_files_and_quit(closed_files);
        EXPECT_EQ(helper.get().exit_status, exit_status);
    }
}

TEST_F(Corv, StartsTheEditorOrSaysWhyNot)
{
    EXPECT_EQ(start("corv /a").get(), (shell_result{ 1, "Unable to find Corvane Text 2\n" }));
    install_editor("echo unheard; exit 1");
    EXPECT_EQ(start("corv /a").get(), (shell_result{ 1, "Unable to launch Corvane Text 2\n" }));

    ASSERT_EQ(run_shell("mkfifo " + shell_word(dir / "started")).exit_status, 0);
    install_editor("echo \"$@\" >\"$HOME/started\"");
    auto helper = start("corv --background /a");
    EXPECT_EQ(run_shell("cat " + shell_word(dir / "started")).output, "--background\n");
    listen();
    EXPECT_EQ(receive().files, std::vector<std::string>{ "/a" });
    EXPECT_EQ(helper.get(), shell_result{ 0 });
}

TEST_F(Corv, StartsNoSecondEditorWhenTheFirstGivesUp)
{
    install_editor("echo started >>\"$HOME/starts\"; read end <\"$HOME/end\"; exit 1");
    ASSERT_EQ(run_shell("mkfifo " + shell_word(dir / "end")).exit_status, 0);
    auto helper = start("corv /a");
    listen();
    wait_until_readable(listener);
    accept_own_user(listener.get()).close();
    listener.close();
    ASSERT_EQ(run_shell("echo >" + shell_word(dir / "end")).exit_status, 0);
    EXPECT_EQ(helper.get(), (shell_result{ 1, "Unable to launch Corvane Text 2\n" }));
    EXPECT_EQ(dir.read("starts"), "started\n");
}

TEST_F(Corv, SaysThatARelativePathMeansNothingInADeletedFolder)
{
    const std::string folder = shell_word(dir.make_dir("deleted"));
    EXPECT_EQ(start("cd " + folder + "; rmdir " + folder + "; corv /a notes.txt").get(),
              (shell_result{ 1, "Unable to open notes.txt: The current folder no longer exists\n" }));
}

TEST_F(Corv, SaysThatItsInputIsBeyondTheLimitOnTheSizeOfFiles)
{
    const shell_result result = start("ulimit -f 0; echo piped | corv").get();
    EXPECT_EQ(result.exit_status, 1);
    EXPECT_THAT(result.output, HasSubstr("File too large"));
}

TEST_F(Corv, BeginsAnewWhenAnEditorThatQuitsHasNotHeardIt)
{
    listen();
    auto helper = start("corv /a");
    wait_until_readable(listener);
    accept_own_user(listener.get()).close();
    EXPECT_EQ(receive().files, std::vector<std::string>{ "/a" });
    EXPECT_EQ(helper.get(), shell_result{ 0 });
}

TEST_F(Corv, PassesOnTheEditedInputOrKeepsIt)
{
    listen();
    for (const std::string redirection : { "", ">/dev/full" })
    {
        auto helper = start("echo piped | corv " + redirection);
        const command_line received = receive();
        const char* path = received.files.at(0).c_str();
        std::string text;
        EXPECT_TRUE(received.wait_for_close && read_file(path, &text, 100) && write_file(path, "edited", 6));
        EXPECT_EQ(text, "piped\n");
        close_files_and_quit(1);

        const shell_result result = helper.get();
        const bool delivered = redirection.empty();
        EXPECT_EQ(result.exit_status, delivered ? 0 : 1);
        EXPECT_THAT(result.output, HasSubstr(delivered ? "edited" : std::string("kept in ") + path));
        EXPECT_EQ(delete_file(path), !delivered);
    }
}
