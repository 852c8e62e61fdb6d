#include "application/panel/status_bar.h"
#include "application/sheet/text_sheet.h"
#include "px/main_queue.h"
#include "px/menu.h"
#include "tests/application/window/window_test.h"
#include "ui/model/history_list.h"
#include "ui/table/tabset_control.h"

#include <filesystem>
#include <thread>

namespace
{

class Closing : public desktop_test
{};

class Saving : public desktop_test
{};

// Runs the chosen item in the fixture's window.
class menu_runner : public px_menu_delegate
{
public:
    explicit menu_runner(editor_fixture& f) : f(f) { px_set_menu_delegate(this); }
    ~menu_runner() override { px_set_menu_delegate(nullptr); }

    void update(const char*, px_window_t*, menu_state_t*, string_buffer*) override {}
    void run(const char* command, px_window_t*) override { f.shown.run(command); }

private:
    editor_fixture& f;
};

} // namespace

TEST_F(Closing, TakesTheTabsThatTheCommandNames)
{
    const struct
    {
        const char* command;
        std::deque<std::string> answers;
        const char* tabs;
        lines asked;
    } cases[] = {
        { "close_file", { "cancel" }, "a* b c [d*]", { "d" } },
        { "close", { "discard" }, "a* b [c]", { "d" } },
        { "close_by_index {'group': 0, 'index': 0}", { "cancel" }, "[a*] b c d*", { "a" } },
        { "close_by_index {'group': 0, 'index': 1}", {}, "a* c [d*]", {} },
        { "close_by_index {'group': 1, 'index': 0}", {}, "a* b c [d*]", {} },
        { "close_by_index {'group': 0}", {}, "a* b c [d*]", {} },
        { "close_others_by_index {'group': 0, 'index': 1}", { "discard", "cancel" }, "[a*] b", { "d", "a" } },
        { "close_others_by_index", { "discard" }, "[d*]", { "a" } },
        { "close_to_right_by_index {'group': 0, 'index': 1}", { "discard" }, "a* [b]", { "d" } },
        { "close_to_right_by_index", {}, "a* b c [d*]", {} },
        { "close_to_right_by_index {'group': 0, 'index': 2147483647}", {}, "a* b c [d*]", {} },
        { "close_all", { "cancel" }, "a* b c [d*]", { "d" } },
        { "close_all", { "discard", "discard" }, "", { "d", "a" } },
        { "close_by_indices {'indices': [[0, 0], [0, 1], [0, 1], [0, 9], [0, 2]]}", { "cancel" }, "[a*] d*", { "a" } },
    };
    editor_fixture f;
    for (const auto& c : cases)
    {
        f.editor->sheets().remove_all_sheets();
        open_tabs(f, { "a*", "b", "c", "d*" });
        f.dialogs.shown.clear();
        f.dialogs.answers = c.answers;
        f.shown.run(c.command);

        lines expected;
        for (const std::string& name : c.asked)
            expected.push_back("unsaved: " + name);
        EXPECT_EQ(f.tabs(), c.tabs) << c.command;
        EXPECT_EQ(f.dialogs.shown, expected) << c.command;
    }
}

TEST_F(Closing, AsksAboutADocumentOnlyWithItsLastTab)
{
    editor_fixture f;
    open_tabs(f, { "a*" });
    f.editor->clone_file();
    f.shown.run("close_file");
    EXPECT_EQ(f.dialogs.shown, lines{});
    f.shown.run("close_file");
    EXPECT_EQ(f.tabs(), "[a*]");

    f.editor->clone_file();
    f.dialogs.answers = { "discard" };
    f.shown.run("close_window");
    drain_main_queue();
    EXPECT_FALSE(f.shown.get());
    EXPECT_EQ(f.dialogs.shown, (lines{ "unsaved: a", "unsaved: a" }));
}

TEST_F(Closing, PassesOverTabsThatGoDuringAQuestion)
{
    editor_fixture f;
    open_tabs(f, { "a", "b*", "c*" });
    f.dialogs.answers = { "discard" };
    f.dialogs.meanwhile = [&] {
        f.editor->sheets().remove_all_sheets();
        f.editor->new_file("");
    };
    f.shown.run("close_all");
    EXPECT_EQ(f.tabs(), "[untitled]");
    EXPECT_EQ(f.dialogs.shown, lines{ "unsaved: c" });
}

TEST_F(Closing, TheStripShowsWhatIsOpenDuringAQuestion)
{
    editor_fixture f;
    open_tabs(f, { "a", "b*", "c", "d" });
    f.dialogs.meanwhile = [&] {
        f.editor->new_file("");
        drain_main_queue();
        const tabset_control& strip = *f.editor->sheets().get_group_tabset(0);
        EXPECT_EQ(strip.get_num_tabs(), 3);
        EXPECT_TRUE(strip.get_tab(2));
    };
    f.shown.run("close_all");
    EXPECT_EQ(f.dialogs.shown, lines{ "unsaved: b" });
}

TEST_F(Closing, ATextIsStillSavedWhenItsWindowGoesDuringTheQuestion)
{
    editor_fixture f;
    f.editor->new_file("");
    f.shown.type("typed");
    f.dialogs.answers = { "save", f.files / "a" };
    f.dialogs.meanwhile = [&] {
        if (f.shown.get())
            px_destroy_window(f.shown->px_window());
    };
    // As a plugin's timer would call it: no event is under way that holds the window.
    f.editor->close_file();
    EXPECT_EQ(f.files.read("a"), "typed");
}

TEST_F(Closing, ReachesAPreviewAndThenTheWindowOnlyByClose)
{
    editor_fixture f;
    f.open("a");
    f.open("b", "", TRANSIENT);
    f.shown.run("close_all");
    EXPECT_EQ(f.tabs(), "[(b)]");

    f.shown.key("ctrl+w");
    drain_main_queue();
    EXPECT_EQ(f.tabs(), "");
    EXPECT_EQ(to_value(f.editor->file_history()), to_value(lines{ f.files / "b", f.files / "a" }));
    ASSERT_TRUE(f.shown.get());

    f.shown.key("ctrl+w");
    drain_main_queue();
    EXPECT_FALSE(f.shown.get());
}

TEST_F(Closing, TheLastTabTakesTheWindowAlongIfThatIsPreferred)
{
    editor_fixture f;
    f.prefer("{'close_windows_when_empty': true}");
    open_tabs(f, { "a", "b" });
    for (const bool stays : { true, false })
    {
        f.shown.run("close_file");
        drain_main_queue();
        EXPECT_EQ(bool(f.shown.get()), stays);
    }
}

TEST_F(Closing, TheLastTabOfAGroupLeavesTheKeysToTheNearestGroupWithOne)
{
    editor_fixture f;
    f.shown.run("set_layout {'cols': [0, 0.3, 0.6, 0.8, 1], 'rows': [0, 1], "
                "'cells': [[0, 0, 1, 1], [1, 0, 2, 1], [2, 0, 3, 1], [3, 0, 4, 1]]}");
    for (const int group : { 0, 1, 3 })
    {
        f.editor->focus_group(group);
        f.open(std::to_string(group), "text");
    }
    f.shown.key("ctrl+w");
    f.shown.type("x");
    EXPECT_EQ(f.tabs(), "[0] | [1*] |  | ");
}

TEST_F(Closing, AWindowAsksAboutTheSheetOnDisplayFirstAndTellsThoseWhoWait)
{
    editor_fixture f;
    open_tabs(f, { "a*", "b", "c*", "d*" });
    int told = 0;
    for (sheet* tab : f.editor->get_sheets())
        as_text_sheet(tab)->add_on_close([&] { told++; });
    f.editor->select_by_index(2);

    f.dialogs.answers = { "save", "cancel" };
    f.shown.run("close_window");
    drain_main_queue();
    EXPECT_EQ(f.dialogs.shown, (lines{ "unsaved: c", "unsaved: a" }));
    EXPECT_EQ(f.tabs(), "[a*] b c d*");
    EXPECT_EQ(f.files.read("c"), "x");
    EXPECT_EQ(told, 0);

    f.dialogs.answers = { "discard", "discard" };
    f.shown.run("close_window");
    // What was typed at the questions is not to reach the next window through this one.
    EXPECT_EQ(px_get_window_event_handler(f.shown->px_window())->get_input_client(), nullptr);
    drain_main_queue();
    EXPECT_FALSE(f.shown.get());
    EXPECT_EQ(told, 4);
}

TEST_F(Closing, AfterASessionOnlyTextsTooLongForItAreAskedAbout)
{
    editor_fixture f;
    open_tabs(f, { "short*" });
    EXPECT_TRUE(f.editor->can_close_oversized_sheets());

    std::string text;
    while (text.size() < 0x400000)
        text += std::string(63, 'a') + '\n';
    f.open("long", text);
    f.shown.type("x");
    EXPECT_FALSE(f.editor->can_close_oversized_sheets());
    EXPECT_EQ(f.dialogs.shown, lines{ "unsaved: long" });
}

TEST_F(Closing, MenusActOnTheTabsThatWereClicked)
{
    editor_fixture f;
    const menu_runner delegate(f);
    open_tabs(f, { "a", "b", "c", "d", "e" });

    px_set_timeout([] { xdotool("key r"); }, 0);
    f.editor->sheets().handler->on_tab_menu({ 50, 20 }, 0, 3);
    EXPECT_EQ(f.tabs(), "a b c [d]");

    px_set_timeout([] { xdotool("key Down Return"); }, 0);
    f.editor->sheets().handler->on_row_menu({ 50, 20 }, { { 0, 0 }, { 0, 3 } });
    EXPECT_EQ(f.tabs(), "b [c]");

    px_set_timeout([] { xdotool("key o"); }, 0);
    f.shown.key("ctrl+shift+f10");
    EXPECT_EQ(f.tabs(), "[c]");
}

TEST_F(Saving, AllStopsAtTheFirstFailureAndAllNamedDoesNot)
{
    editor_fixture f;
    f.editor->new_file("");
    f.shown.type("x");
    open_tabs(f, { "gone/a*", "b*" });
    std::filesystem::remove_all(f.files / "gone");
    f.files.write("gone", "is no folder now");

    f.shown.run("save_all");
    EXPECT_EQ(f.tabs(), "untitled* a* [b*]");
    EXPECT_THAT(f.dialogs.shown, testing::ElementsAre(testing::StartsWith("save as")));

    f.editor->save_all_named();
    EXPECT_EQ(f.tabs(), "untitled* a* [b]");
    EXPECT_EQ(f.files.read("b"), "x");
}

TEST_F(Saving, SeveralDocumentsOnASlowDiskSaysHowFarItIs)
{
    editor_fixture f;
    open_tabs(f, { "a*", "b*" });
    const std::vector<sheet*> tabs = f.editor->get_sheets();
    std::string said;
    tabs[0]->get_buffer().addPreSaveCallback(&f, [] { std::this_thread::sleep_for(std::chrono::milliseconds(250)); });
    tabs[1]->get_buffer().addPreSaveCallback(&f, [&] { said = f.editor->get_status_bar().get_texts()[0]; });
    f.shown.run("save_all");
    EXPECT_EQ(said, "Saving 2 files, 1 done");
    EXPECT_EQ(f.editor->get_status_bar().get_texts()[0], "Saved 2 files");
}

TEST_F(Saving, SeveralDocumentsSparesFilesThatOthersHaveChangedOrTakenAway)
{
    editor_fixture f;
    open_tabs(f, { "changed*", "gone" });
    std::filesystem::remove(f.files / "gone");
    f.editor->get_selected_sheet(false)->get_view()->notifyActivated();
    ASSERT_TRUE(run_until([&] { return f.tabs() == "changed* [gone*]"; }));
    f.files.write("changed", "by another program");

    for (const auto& [save, name] : { std::pair(&edit_window::save_all, "a"), { &edit_window::save_all_named, "b" } })
    {
        open_tabs(f, { name + std::string("*") });
        f.dialogs.shown.clear();
        (f.editor->*save)();
        EXPECT_THAT(f.dialogs.shown, testing::ElementsAre(testing::HasSubstr("/changed\n\nHas changed on disk.")));
        EXPECT_EQ(f.files.read("changed"), "by another program");
        EXPECT_FALSE(std::filesystem::exists(f.files / "gone"));
        EXPECT_EQ(f.files.read(name), "x");
    }

    // One that is wanted back is saved by itself, or typed into.
    f.editor->select_by_index(1);
    f.shown.type("y");
    f.editor->save_all_named();
    EXPECT_EQ(f.files.read("gone"), "y");
}

TEST_F(Saving, APathThatIsNoUtf8IsRefusedWithAMessage)
{
    editor_fixture f;
    f.open("caf\xE9", "on disk");
    EXPECT_THAT(f.services.shown_errors(),
                testing::ElementsAre(testing::HasSubstr("Unable to open " + f.files / "caf")));
    f.shown.type("typed");
    f.dialogs.answers = { f.files / "caf\xE9" };
    f.shown.run("save");
    EXPECT_THAT(f.dialogs.shown,
                testing::ElementsAre("save as: untitled", testing::HasSubstr("Unable to save " + f.files / "caf")));
    EXPECT_EQ(f.tabs(), "[untitled*]");
    EXPECT_EQ(f.files.read("caf\xE9"), "on disk");
}
