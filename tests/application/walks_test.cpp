#include "base/build_info.h"
#include "tests/support/program_test.h"
#include "tests/support/shell.h"

#include <filesystem>

using testing::HasSubstr;
using testing::Not;

namespace
{

class Walk : public program_test
{
protected:
    bool auto_save_holds(const std::string& text) const
    {
        std::string session;
        const std::string path = home / data_file("Settings/Auto Save Session.corvane_session");
        return read_file(path.c_str(), &session, INT_MAX) && session.find(text) != std::string::npos;
    }

    // The restored text has to be read in before it can be saved.
    testing::AssertionResult saves_as(const std::string& name, const std::string& contents) const
    {
        (void)run_until([&] {
            run_command("xdotool key ctrl+s");
            return home.read(name) == contents;
        });
        return file_becomes(name, contents);
    }
};

} // namespace

TEST_F(Walk, EditsSavesAndClosesInTabsAndWindows)
{
    home.write("a.txt", "old");
    start_editor("a.txt");
    ASSERT_TRUE(title_becomes("~/a.txt"));
    type_over("one");
    xdotool("key Return type two");
    xdotool("key BackSpace ctrl+z ctrl+Home type '> '");
    xdotool("key ctrl+s");
    ASSERT_TRUE(file_becomes("a.txt", "> one\ntwo"));

    // A new window, whose text gets its name in the desktop's dialog.
    xdotool("key ctrl+shift+n");
    ASSERT_TRUE(title_becomes("untitled"));
    type_over("second window");
    xdotool("key ctrl+s");
    ASSERT_TRUE(title_becomes("Save"));
    xdotool("key ctrl+a type " + home / "b.txt");
    xdotool("key Return");
    ASSERT_TRUE(file_becomes("b.txt", "second window"));
    ASSERT_TRUE(title_becomes("~/b.txt"));
    xdotool("key ctrl+shift+w");
    ASSERT_TRUE(title_becomes("~/a.txt"));

    // File, New File, through the menu bar.
    xdotool("key alt+f n");
    ASSERT_TRUE(title_becomes("untitled"));
    xdotool("key ctrl+w");
    ASSERT_TRUE(title_becomes("~/a.txt"));

    xdotool("key ctrl+q");
    ASSERT_TRUE(editor_ends_well());
    for (const char* complaint : { "Unable", "rror", "WARNING", "CRITICAL" })
        EXPECT_THAT(editor->output(), Not(HasSubstr(complaint)));
}

TEST_F(Walk, UnsavedTextSurvivesEveryWayOfEnding)
{
    const auto kill_after_auto_save = [&] {
        // Closing a tab asks for one at once.
        xdotool("key ctrl+n ctrl+w");
        ASSERT_TRUE(run_until([&] { return auto_save_holds("killed"); }));
        editor->send(SIGKILL);
    };
    const auto terminate = [&] {
        xdotool("key ctrl+n");
        ASSERT_TRUE(title_becomes("untitled"));
        // An editor that is busy comes to the keys first. The second command shows that they have arrived.
        editor->send(SIGSTOP);
        xdotool("key alt+1 ctrl+f Escape BackSpace BackSpace BackSpace type ted");
        xdotool("getactivewindow");
        editor->send(SIGTERM);
        editor->send(SIGCONT);
    };
    const auto terminate_at_question = [&] {
        xdotool("key ctrl+w");
        ASSERT_TRUE(title_becomes(product_name));
        xdotool("type x"); // which is neither an answer nor for the text
        editor->send(SIGTERM);
    };
    const struct
    {
        std::string text;
        std::function<void()> end;
        int status;
    } endings[] = {
        { "quit", [] { xdotool("key ctrl+q"); }, 0 },
        { "last window closed", [] { xdotool("key alt+F4"); }, 0 },
        { "killed", kill_after_auto_save, -1 },
        { "terminated", terminate, 0 },
        { "asked", terminate_at_question, 0 },
        // What is unsaved is typed within the last half minute, and so in no auto save yet.
        { "cut off from the display", [] { xdotool("getactivewindow windowkill"); }, 1 },
    };

    home.write("a.txt", "on disk");
    start_editor("a.txt");
    ASSERT_TRUE(title_becomes("~/a.txt"));
    for (const auto& ending : endings)
    {
        SCOPED_TRACE(ending.text);
        const std::string on_disk = home.read("a.txt");
        type_over(ending.text);
        ending.end();
        ASSERT_EQ(editor->exit_status(), ending.status) << editor->output();
        EXPECT_EQ(home.read("a.txt"), on_disk);

        start_editor();
        ASSERT_TRUE(title_becomes("~/a.txt •"));
        ASSERT_TRUE(saves_as("a.txt", ending.text));
        ASSERT_TRUE(title_becomes("~/a.txt\n"));
    }
}

// With a menu open, some request is bound to meet a window that is no more. The text is too long for an auto save.
TEST_F(Walk, AWindowThatAnotherProgramDestroysComesBack)
{
    const std::string lines(4'194'304, '\n');
    home.write("a.txt", lines);
    start_editor("a.txt");
    type_over("typed", "ctrl+shift+Home");
    ASSERT_TRUE(saves_as("a.txt", "typed" + lines));
    // The title tells when this has arrived: what is still on its way goes with the window.
    xdotool("key exclam");
    ASSERT_TRUE(title_becomes("~/a.txt •"));
    for (const char* menu : { "", "key alt+f" })
    {
        const std::string destroyed = xdotool("getactivewindow");
        if (*menu)
            xdotool(menu);
        xdotool("windowclose " + destroyed);
        const auto is_back = [&] {
            return run_shell("xdotool getactivewindow").output.find(destroyed) == std::string::npos;
        };
        ASSERT_TRUE(run_until(is_back));
        ASSERT_TRUE(title_becomes("~/a.txt •"));
    }
    xdotool("key Escape"); // the key for the menu may have come to the new window
    ASSERT_TRUE(saves_as("a.txt", "typed!" + lines));
}

TEST_F(Walk, CorvStartsTheEditorAndWaitsForItsDocuments)
{
    // Whether it still waits when the editor is up depends on the load of the machine.
    const auto starter = launch("corv", "first.txt");
    const auto is_listening = [&] { return std::filesystem::exists(home / data_file("Editor.socket")); };
    ASSERT_TRUE(run_until([&] { return is_listening() && !starter->is_running(); }, std::chrono::seconds(90)));

    home.write("message", "old");
    const auto waiting = launch("corv", "--wait message");
    ASSERT_TRUE(title_becomes("~/message"));
    type_over("new");
    xdotool("key ctrl+s");
    ASSERT_TRUE(file_becomes("message", "new"));
    EXPECT_TRUE(waiting->is_running());
    xdotool("key ctrl+w");
    EXPECT_EQ(waiting->exit_status(), 0) << waiting->output();

    // In the background a file opens in a window that stays out of the way.
    xdotool("getactivewindow windowminimize");
    EXPECT_EQ(launch("corv", "--background behind.txt")->exit_status(), 0);
    EXPECT_TRUE(run_until([] { return run_shell("xdotool search --name behind.txt").exit_status == 0; }));
    EXPECT_NE(run_shell("xdotool search --onlyvisible --name behind.txt").exit_status, 0);

    // What is opened or run at once gives the terminal back when the editor's window has covered it.
    const process terminal("xev");
    for (const char* arguments : { "--wait --command new_file", "--wait ." })
    {
        ASSERT_TRUE(title_becomes("Event Tester"));
        EXPECT_EQ(launch("corv", arguments)->exit_status(), 0);
        EXPECT_TRUE(run_until([] { return run_shell("xdotool search --name untitled").exit_status == 0; }));
        settle();
        EXPECT_TRUE(title_becomes("Event Tester"));
    }

    // A quit releases it too, but it fails when the text is not saved.
    home.write("list", "old");
    const auto until_quit = launch("corv", "--wait message");
    ASSERT_TRUE(title_becomes("~/message"));
    type_over("newer");
    xdotool("key ctrl+s");
    ASSERT_TRUE(file_becomes("message", "newer"));
    const auto for_nothing = launch("corv", "--wait list");
    ASSERT_TRUE(title_becomes("~/list"));
    type_over("unsaved");
    ASSERT_TRUE(title_becomes("~/list •"));
    xdotool("key ctrl+q");
    EXPECT_EQ(until_quit->exit_status(), 0) << until_quit->output();
    EXPECT_EQ(for_nothing->exit_status(), 1) << for_nothing->output();
    run_command("flock --wait 60 '" + home / data_file("Editor.lock") + "' true");

    // However long the user looks at a message of the start.
    home.write(data_file("Packages/User/Default.corvane-keymap"), "[ broken");
    const auto patient = launch("corv", "notes.txt");
    ASSERT_TRUE(title_becomes("Corvane Text 2"));
    EXPECT_TRUE(run_until(is_listening));
    xdotool("key Return");
    EXPECT_TRUE(title_becomes("~/notes.txt"));
    EXPECT_EQ(patient->exit_status(), 0) << patient->output();
}

TEST_F(Walk, FollowsItsFilesThroughASwitchOfBranches)
{
    // As git does it: a changed file is a new one.
    const auto check_out = [&](const std::string& name, const std::string& contents) {
        std::filesystem::remove(home / name);
        home.write(name, contents);
    };
    home.write("only here", "old");
    home.write("list", "one\ntwo\n");
    start_editor("'only here' list");
    ASSERT_TRUE(title_becomes("~/list"));
    // It has a title before it has been read.
    type_over("old", "ctrl+a");
    xdotool("key ctrl+s");
    ASSERT_TRUE(title_becomes("~/list\n"));

    std::filesystem::remove(home / "only here");
    check_out("list", "new\none\ntwo\n");
    EXPECT_EQ(launch("corv", "list:2")->exit_status(), 0);
    type_over("here", "ctrl+l");
    xdotool("key Return ctrl+s");
    ASSERT_TRUE(file_becomes("list", "new\nhere\ntwo\n"));

    xdotool("key alt+1");
    ASSERT_TRUE(title_becomes("~/only here •"));
    EXPECT_EQ(launch("corv", "--command save_all --command new_file")->exit_status(), 0);
    ASSERT_TRUE(title_becomes("untitled"));
    EXPECT_FALSE(std::filesystem::exists(home / "only here"));

    // Back again, without a question.
    check_out("only here", "old");
    check_out("list", "one\ntwo\n");
    xdotool("key alt+1");
    ASSERT_TRUE(title_becomes("~/only here\n"));
    xdotool("key alt+3");
    ASSERT_TRUE(title_becomes("~/list\n"));
    xdotool("key ctrl+q");
    ASSERT_TRUE(editor_ends_well());
}

TEST_F(Walk, TwoEditorsStartedAtOnceBecomeOne)
{
    // The first start of all also installs the packages, which takes long.
    start_editor();
    editor->send(SIGTERM);
    ASSERT_TRUE(editor_ends_well());

    auto first = launch("corvane_text", "a.txt");
    auto second = launch("corvane_text", "b.txt");
    ASSERT_TRUE(run_until([&] { return !first->is_running() || !second->is_running(); }, std::chrono::seconds(90)));
    if (first->is_running())
        std::swap(first, second);
    EXPECT_EQ(first->exit_status(), 0);
    editor = std::move(second);

    EXPECT_EQ(launch("corv", "--command exit")->exit_status(), 0);
    ASSERT_TRUE(editor_ends_well());
    const std::string session = home.read(data_file("Settings/Session.corvane_session"));
    EXPECT_THAT(session, HasSubstr("/a.txt"));
    EXPECT_THAT(session, HasSubstr("/b.txt"));
}

TEST_F(Walk, AStartThatReachesNoEditorFails)
{
    home.write(data_file("Editor.lock"), "");
    const std::string lock = "'" + home / data_file("Editor.lock") + "' ";
    const process silent_editor("flock --no-fork " + lock + "sleep 600");
    ASSERT_TRUE(run_until([&] { return run_shell("flock --nonblock " + lock + "true").exit_status != 0; }));
    const auto start = launch("corvane_text", "a.txt");
    EXPECT_EQ(start->exit_status(), 1);
    EXPECT_THAT(start->output(), HasSubstr("Unable to connect"));
}

TEST_F(Walk, AFurtherInstanceLeavesTheSessionFilesAlone)
{
    start_editor("first.txt");
    const auto owner = std::move(editor);
    start_editor("--multiinstance second.txt");
    ASSERT_TRUE(title_becomes("~/second.txt"));
    editor->send(SIGTERM);
    ASSERT_TRUE(editor_ends_well());
    EXPECT_FALSE(std::filesystem::exists(home / data_file("Settings/Session.corvane_session")));
}
