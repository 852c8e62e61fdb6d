#include "tests/support/application_test.h"
#include "tests/support/full_disk.h"
#include "ui/table/tabset_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

using testing::HasSubstr;

namespace
{

class OpenRequests : public application_test
{
protected:
    // As from a program that waits.
    void request(const command_line& cl)
    {
        string_buffer blob;
        serialise_command_line(&cl, &blob);
        windows().handle_command_line_blob(
            blob.size(), blob.data(), [](void* count) { ++*static_cast<int*>(count); }, &closed);
        finish_work();
    }

    int closed = 0;
};

} // namespace

TEST_F(OpenRequests, ACommandLineChoosesItsWindow)
{
    prefer("{'create_window_at_startup': false}");
    start();
    const std::string a = home.write("a", ""), b = home.write("b", ""), c = home.write("c", "");
    const struct
    {
        command_line cl;
        const char* tabs;
    } steps[] = {
        { {}, "" },
        { { .commands = { "" } }, "[(untitled)]" },
        { { .files = { a }, .new_window_requested = true }, "[a]" }, // an empty window serves as the new one
        { { .files = { b, a } }, "[a] b" },
        { {}, "[a] b" },
        { { .files = { home.make_dir("added"), b }, .add_to_window = true }, "a [b]" },
        { { .files = { home.make_dir("folder"), c } }, "a [b] / [c]" },
    };
    for (const auto& step : steps)
    {
        request(step.cl);
        EXPECT_EQ(tabs(), step.tabs);
    }

    windows().handle_command_line_blob(3, "bad", nullptr, nullptr);
    EXPECT_THAT(log.text(), HasSubstr("ERROR: invalid command line"));
}

TEST_F(OpenRequests, APositionCountsOnlyWhereNoFileHasThatName)
{
    arguments.files = { home.write("notes:2", ""), home.write("code", "ab\ncd\n") + ":2:2" };
    start();
    run("insert {'characters': '|'}");
    EXPECT_EQ(tabs(), "notes:2 [code*]");
    EXPECT_EQ(editor().get_selected_sheet(false)->get_buffer().str(), L"ab\nc|d\n");
}

// As git does it with each message, whose tab may still be there.
TEST_F(OpenRequests, WhoeverWaitsBeginsAtTheStartOfWhatAnotherProgramHasWritten)
{
    const std::string message = home.write("message", "old title\n# comment\n");
    start();
    request({ .files = { message } });
    run("move_to {'to': 'eof'}");
    home.write("message", "\n# comment\n# and more\n");
    request({ .files = { message } });
    run("insert {'characters': 'new title'}");
    run("save");
    const TextBuffer& text = editor().get_selected_sheet(false)->get_buffer();
    EXPECT_EQ(text.str(), L"new title\n# comment\n# and more\n");

    request({ .files = { message } });
    run("insert {'characters': '|'}");
    EXPECT_EQ(text.str(), L"new title|\n# comment\n# and more\n");
}

TEST_F(OpenRequests, TheTabsOfACommandLineAreInTheirPlacesAtOnce)
{
    start();
    windows().handle_command_line({ .files = { home.write("a", ""), home.write("b", "") } }, nullptr, nullptr);
    editor().update_layout();
    tabset_control& strip = *editor().sheets().get_group_tabset(0);
    for (int tab : { 0, 1 })
    {
        ASSERT_TRUE(strip.get_tab(tab));
        EXPECT_EQ(strip.get_tab(tab)->bounds(), strip.calculate_tab_bounds(tab, 2));
    }
}

TEST_F(OpenRequests, EveryEntryIsReportedClosedOnce)
{
    arguments.commands = { "new_file" };
    start();
    EXPECT_EQ(tabs(), "[untitled]");

    const std::string a = home / "a";
    request({ .files = { home.make_dir("folder"), home / "b", a, a }, .add_to_window = true });
    EXPECT_EQ(closed, 1);
    run("close_file");
    EXPECT_EQ(closed, 3);

    request({ .files = { home / "c" }, .new_window_requested = true });
    windows().editors().back()->close_window();
    ASSERT_TRUE(run_until([&] { return windows().editors().size() == 1; }));
    EXPECT_EQ(closed, 4);

    ASSERT_TRUE(windows().can_quit());
    EXPECT_EQ(closed, 5);
}

TEST_F(OpenRequests, WhatComesBackIsReportedClosedOnlyWhenItIsSaved)
{
    const std::string project = home.write("p.corvane-project", "{}");
    start();
    run("new_window");
    windows().open_project(project);
    for (const auto& [leave, reported] : { std::pair<std::function<void()>, int>{ [&] { run("close_project"); }, 1 },
                                           { [&] { EXPECT_TRUE(windows().can_quit()); }, 2 } })
    {
        request({ .files = { home.write("saved", "text"), home.write("unsaved", "text") } });
        run("insert {'characters': 'more'}");
        leave();
        EXPECT_EQ(closed, reported);
    }
    EXPECT_EQ(dialogs.shown, std::vector<std::string>{});
}

// `corv` would delete the file of its piped input, and no session has the text.
TEST_F(OpenRequests, NothingIsReportedClosedWhenTheSessionCannotBeSaved)
{
    start();
    request({ .files = { home.write("piped", "text") } });
    {
        const full_disk full(100);
        EXPECT_TRUE(windows().can_quit());
    }
    EXPECT_EQ(closed, 0);
}

TEST_F(OpenRequests, TheDesktopsDocumentsAreNotOpenedTwice)
{
    const std::string a = home.write("a", ""), b = home.write("b", ""), c = home.write("c", "");
    arguments.files = { a, b };
    start();

    windows().open_files({ a.c_str(), c.c_str() });
    finish_work();
    EXPECT_EQ(tabs(), "a [b] / a [c]");
    windows().open_files({ a.c_str(), b.c_str() });
    finish_work();
    EXPECT_EQ(tabs(), "[a] b / a [c]");
}
