#include "application/pane/grid_layout.h"
#include "application/window/sheet_paths.h"
#include "application/window/window_display.h"
#include "application/window/window_variables.h"
#include "tests/application/window/window_test.h"

namespace
{

class Opening : public desktop_test
{};

class Groups : public desktop_test
{};

SP<text_sheet> open_path(editor_fixture& f, const std::string& path, int group, unsigned flags)
{
    SP<text_sheet> opened = f.editor->open_file(path, FileEncoding::Undefined, group, flags);
    finish_reading(*f.editor);
    return opened;
}

} // namespace

TEST(EncodedPosition, IsAtMostTwoNumbersAtTheEnd)
{
    const struct
    {
        const char* text;
        const char* path;
        int row, column;
    } cases[] = {
        { "f:10:5", "f", 9, 4 },
        { "f:10", "f", 9, 0 },
        { "f:10:0", "f", 9, 0 },
        { "f:0", "f", -1, 0 },
        { "/d:x/f.txt:12", "/d:x/f.txt", 11, 0 },
        { "f:1:2:3", "f:1", 1, 2 },
        { "f:x", "f:x", -1, 0 },
        { "f:-3", "f:-3", -1, 0 },
        { "f:", "f:", -1, 0 },
        { "f:99999999999999999999", "f", INT_MAX - 1, 0 },
    };
    for (const auto& c : cases)
    {
        const path_with_position found = split_encoded_position(c.text);
        EXPECT_EQ(std::tuple(found.path.str(), found.row, found.column), std::tuple(c.path, c.row, c.column)) << c.text;
    }
}

TEST_F(Opening, FindsAFileAgainByAnyPathToItButNotByAnotherCase)
{
    editor_fixture f;
    const SP<text_sheet> readme = f.open("readme", "one\ntwo\n");
    f.open("README", "other");
    EXPECT_EQ(f.tabs(), "readme [README]");

    EXPECT_EQ(open_path(f, "sub/../readme:2:3", -1, ENCODED_POSITION), readme);
    EXPECT_EQ(f.tabs(), "[readme] README");
    EXPECT_EQ(f.marked(), "one\ntw|o\n");

    const SP<text_sheet> untitled = f.editor->new_file("");
    EXPECT_EQ(f.editor->find_open_file("<untitled " + std::to_string(untitled->get_buffer().objectId) + ">"),
              untitled.get());
    EXPECT_EQ(f.editor->find_open_file("elsewhere"), nullptr);
}

TEST_F(Opening, APositionIsMeantInTheFileAsItIsNow)
{
    editor_fixture f;
    f.open("a", "one\ntwo\n");
    f.open("b");
    f.files.write("a", "new\none\ntwo\n");
    open_path(f, "a:3:2", -1, ENCODED_POSITION);
    EXPECT_EQ(f.marked(), "new\none\nt|wo\n");

    f.shown.run(two_columns);
    f.files.write("a", "one\ntwo\n");
    open_path(f, "a:2", 1, ENCODED_POSITION | FORCE_GROUP);
    EXPECT_EQ(f.tabs(), "[a] b | [a]");
    EXPECT_EQ(f.marked(), "one\n|two\n");
}

TEST_F(Opening, APreviewStaysOneUntilItIsOpenedForGood)
{
    editor_fixture f;
    f.editor->new_transient_file("");
    f.open("a", "", TRANSIENT);
    open_path(f, "a", -1, TRANSIENT);
    EXPECT_EQ(f.tabs(), "[(a)]");
    EXPECT_TRUE(f.editor->is_empty());
    EXPECT_FALSE(f.editor->clone_file());

    open_path(f, "a", -1, 0);
    EXPECT_EQ(f.tabs(), "[a]");
    EXPECT_FALSE(f.editor->is_empty());
}

TEST_F(Opening, AForcedGroupGetsAClone)
{
    editor_fixture f;
    f.shown.run(two_columns);
    const SP<text_sheet> original = open_path(f, "a", 1, 0);
    EXPECT_EQ(open_path(f, "a", 0, 0), original);
    EXPECT_EQ(f.tabs(), " | [a]");

    const SP<text_sheet> clone = open_path(f, "a", 0, FORCE_GROUP);
    f.shown.type("x");
    EXPECT_EQ(f.tabs(), "[a*] | [a*]");
    EXPECT_EQ(open_path(f, "a", 1, FORCE_GROUP), original);
    EXPECT_EQ(f.editor->find_open_file("a"), clone.get());
}

TEST_F(Opening, ByDialogByDropAndByVariables)
{
    editor_fixture f;
    f.dialogs.answers = { f.files.write("a.txt", "") + "\n" + f.files.write("b.txt", "") };
    f.shown.run("prompt_open_file");
    f.shown.run("open_file {'file': '$file_path/${file_base_name}2.$file_extension'}");
    f.shown.run("open_file {'file': '$project'}");
    EXPECT_EQ(f.tabs(), "a.txt b.txt [b2.txt]");
    EXPECT_EQ(expand_variables(*f.editor, "costs 5$"), "costs 5$");

    // Or a program would start for the file.
    f.shown.run("open_dir {'dir': '$file'}");
    EXPECT_THAT(f.services.shown_errors(), testing::ElementsAre(testing::HasSubstr("b2.txt: It is not a folder")));

    // On the status bar, where no group takes it.
    const std::string dropped = f.files.write("c.txt", "");
    f.shown.send({ .type = px_event_type::file_dropped, .file_dropped = { 20, 495, dropped.c_str() } });
    f.editor->open_file_or_folder(f.files.write("d.txt", ""), FOLDERS_ONLY);
    drain_main_queue();
    EXPECT_EQ(f.tabs(), "a.txt b.txt b2.txt [c.txt]");
}

TEST_F(Opening, TheTitleFollowsTheSheetOnDisplay)
{
    editor_fixture f;
    f.prefer("{'show_full_path': true}");
    f.open("one/a.txt");
    EXPECT_THAT(window_title(*f.editor), testing::EndsWith("/one/a.txt"));

    f.prefer("{'show_full_path': false}");
    f.open("two/a.txt");
    f.shown.type("x");
    EXPECT_EQ(window_title(*f.editor), "a.txt — two •");
    f.shown.run("save");
    EXPECT_EQ(window_title(*f.editor), "a.txt — two");
}

TEST_F(Groups, FollowTheirCommands)
{
    editor_fixture f;
    open_tabs(f, { "a", "b", "c" });
    const struct
    {
        const char* command;
        const char* tabs;
        int focused;
    } steps[] = {
        { "set_layout {'cols': [0, 0.5, 1], 'rows': [0, 0.5, 1],"
          " 'cells': [[0, 0, 1, 1], [1, 0, 2, 1], [0, 1, 1, 2], [1, 1, 2, 2]]}",
          "a b [c] |  |  | ", 0 },
        { "move_to_group {'group': 3}", "a [b] |  |  | [c]", 3 },
        { "move_to_group {'group': 4}", "a [b] |  |  | [c]", 3 },
        { "focus_group {'group': 0}", "a [b] |  |  | [c]", 0 },
        { "select_by_index {'index': 0}", "[a] b |  |  | [c]", 0 },
        { "select_by_index {'index': 2}", "[a] b |  |  | [c]", 0 },
        { "move_to_group {'group': 2}", "[b] |  | [a] | [c]", 2 },
        { "clone_file", "[b] |  | a [a] | [c]", 2 },
        { "focus_group {'group': 3}", "[b] |  | a [a] | [c]", 3 },
        { "set_layout {'cols': [0, 1], 'rows': [0, 1], 'cells': [[0, 0, 5, 1]]}", "[b] |  | a [a] | [c]", 3 },
        { two_columns, "[b] | a a [c]", 1 },
        { "focus_group", "[b] | a a [c]", 1 },
        { one_group, "b a a [c]", 0 },
    };
    for (const auto& step : steps)
    {
        f.shown.run(step.command);
        EXPECT_EQ(f.tabs(), step.tabs) << step.command;
        EXPECT_EQ(f.editor->selected_group(), step.focused) << step.command;
    }
    f.shown.type("x");
    EXPECT_EQ(f.tabs(), "b a a [c*]");
}

TEST_F(Groups, ADoubleClickBetweenTwoColumnsChangesNothing)
{
    editor_fixture f;
    f.shown.run("set_layout {'cols': [0, 0.25, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    f.editor->update_layout();
    const double line = f.editor->sheets().get_group_tabset(1)->window_space_bounds().x1;
    f.shown.click({ line, 200 }, px_button_t::left, 2);
    EXPECT_EQ(f.editor->get_layout().cols[1], 0.25);
    f.shown.drag({ line, 200 }, { line + 80, 200 });
    EXPECT_GT(f.editor->get_layout().cols[1], 0.25);
}

TEST_F(Groups, AllFollowTheirFilesWhenTheWindowGetsTheFocus)
{
    editor_fixture f;
    f.shown.run("set_layout {'cols': [0, 0.3, 0.6, 1], 'rows': [0, 1],"
                " 'cells': [[0, 0, 1, 1], [1, 0, 2, 1], [2, 0, 3, 1]]}");
    const SP<text_sheet> saved = open_path(f, f.files.write("a", "old"), 0, 0);
    const SP<text_sheet> typed_into = open_path(f, f.files.write("b", "old"), 1, 0);
    f.shown.type("x");
    const SP<text_sheet> focused = open_path(f, f.files.write("c", "old"), 2, 0);

    f.add_window();
    for (const char* name : { "a", "b", "c" })
        f.files.write(name, "newer");
    px_bring_to_front(f.editor->get_px_window());
    for (const SP<text_sheet>& followed : { saved, focused })
        EXPECT_TRUE(run_until([&] { return followed->get_buffer().str() == L"newer"; }));

    // What needs an answer waits until it has the keys.
    EXPECT_THAT(f.dialogs.shown, testing::IsEmpty());
    EXPECT_EQ(typed_into->get_buffer().str(), L"xold");
    f.editor->focus_group(1);
    EXPECT_TRUE(run_until([&] { return f.dialogs.shown.size() == 1; }));
}

TEST_F(Groups, MovesOfOneTurnSurviveAChangeOfLayoutAndTheEndOfTheWindow)
{
    editor_fixture f;
    open_tabs(f, { "a", "b", "c" });
    f.shown.run(two_columns);
    const std::vector<sheet*> tabs = f.editor->get_sheets();
    f.editor->move_sheet(tabs[0], 0, 3);
    f.editor->move_sheet(tabs[1], 1, 1); // beyond the end
    f.editor->move_sheet(tabs[1], 1, 0);
    EXPECT_EQ(f.tabs(), "[c] a | [b]");

    f.editor->set_layout({});
    drain_main_queue();
    EXPECT_EQ(f.editor->current_pane()->get_tabset()->get_num_tabs(), 3);
    EXPECT_NE(f.editor->current_pane()->get_tabset()->get_tab(2), nullptr);

    const SP<edit_window::reference> handle = f.editor->get_reference();
    f.editor->move_sheet(tabs[0], 0, 0);
    f.windows.clear();
    drain_main_queue();
    EXPECT_EQ(handle->window, nullptr);
}

TEST_F(Groups, ATabLetGoInTheOpenGetsAWindowAndFollowsItsMode)
{
    editor_fixture f;
    open_tabs(f, { "a", "b*" });
    const SP<sheet> moved = f.editor->get_selected_sheet(false);
    f.editor->sheets().remove_sheet(moved, 0);
    ASSERT_TRUE(f.editor->sheets().handler->on_sheet_air_dropped({ 100, 100 }, moved.get()));
    edit_window& other = *f.windows.back().editor;
    EXPECT_EQ(f.tabs(), "[a]");
    EXPECT_EQ(describe_tabs(other), "[b*]");

    f.editor->display().set_distraction_free_mode(true);
    EXPECT_EQ(*moved->get_view()->options()->find("gutter"), true);
    other.display().set_distraction_free_mode(true);
    EXPECT_EQ(*moved->get_view()->options()->find("gutter"), false);
}
