#include "base/editor_socket.h"
#include "base/file.h"
#include "tests/support/process.h"

using namespace std::chrono_literals;

namespace
{
struct Application : testing::Test
{
    process start(const std::string& arguments = "", const std::string& environment = "")
    {
        return process("env HOME='" + home.path() + "' " + environment + " '" SMALL_APPLICATION "' " + arguments);
    }

    void hand_over(const std::string& arguments) { EXPECT_EQ(start(arguments).exit_status(), 0); }

    temp_dir home;
};
} // namespace

TEST_F(Application, SaysWhenThereIsNoDisplay)
{
    process editor = start("", "DISPLAY=:nowhere");
    EXPECT_EQ(editor.exit_status(), 1);
    EXPECT_TRUE(editor.says("Unable to open the display: :nowhere\n"));
}

TEST_F(Application, SignalsAskBeforeTheyEndTheLoop)
{
    process editor = start();
    ASSERT_TRUE(editor.says("started\n"));
    for (int signal : { SIGINT, SIGHUP })
    {
        hand_over("--command refuse");
        ASSERT_TRUE(editor.says("refuse\n"));
        editor.send(signal);
        ASSERT_TRUE(editor.says("refused\n"));
    }

    hand_over("--command dialog");
    ASSERT_TRUE(editor.says("dialog\n"));
    editor.send(SIGTERM);
    EXPECT_TRUE(editor.says("agreed\ncancelled\nended\n"));
    EXPECT_EQ(editor.exit_status(), 0);
}

TEST_F(Application, ASecondStartHandsOverItsCommandLine)
{
    process editor = start("--background");
    ASSERT_TRUE(editor.says("started in the background\n"));
    hand_over("--background one");
    EXPECT_TRUE(editor.says("opened one in the background\n"));

    process guest = start("--multiinstance");
    ASSERT_TRUE(guest.says("started as a guest\n"));
    hand_over("two");
    EXPECT_TRUE(editor.says("opened two\n"));
}

TEST_F(Application, AWaitingStartEndsWithItsLastFileOrWithTheEditor)
{
    process editor = start();
    ASSERT_TRUE(editor.says("started\n"));
    process first = start("--wait a b");
    ASSERT_TRUE(editor.says("opened a for a waiter\nopened b for a waiter\n"));
    process second = start("--wait c");
    ASSERT_TRUE(editor.says("opened c for a waiter\n"));

    hand_over("--command close");
    run_for(200ms);
    EXPECT_TRUE(first.is_running());
    hand_over("--command close");
    EXPECT_EQ(first.exit_status(), 0);
    EXPECT_TRUE(second.is_running());

    hand_over("--command quit");
    EXPECT_EQ(second.exit_status(), 0);
}

TEST_F(Application, TakesOverFromAnEditorThatIsEnding)
{
    const std::string data_path = home.make_dir(".config/Small Application");
    std::optional<editor_lock> old_editor(std::in_place);
    ASSERT_TRUE(old_editor->try_lock(data_path));
    ASSERT_TRUE(listen_as_editor(data_path));

    process editor = start();
    run_for(1s);
    old_editor.reset();
    ASSERT_TRUE(editor.says("started\n"));
    hand_over("file");
    EXPECT_TRUE(editor.says("opened file\n"));
}

// Without a session bus no file manager can select a file, so its folder is opened.
TEST_F(Application, UrlsAndFoldersGoToTheirHandlers)
{
    home.write(".local/share/applications/echo.desktop", "[Desktop Entry]\nType=Application\nExec=echo handled %u\n");
    home.write(".config/mimeapps.list",
               "[Default Applications]\ninode/directory=echo.desktop\nx-scheme-handler/https=echo.desktop\n");
    process editor = start();
    ASSERT_TRUE(editor.says("started\n"));

    const std::string url = "https://example.org/?a=$(b)&c";
    hand_over("--command '" + url + "'");
    EXPECT_TRUE(editor.says(url + "\nhandled " + url + '\n'));
    hand_over("--command reveal");
    EXPECT_TRUE(editor.says("reveal\nhandled " + home / ".config/Small Application/Settings\n"));
}
