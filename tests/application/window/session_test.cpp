#include "application/window/window_display.h"
#include "tests/application/window/window_test.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <filesystem>

namespace
{

class Session : public desktop_test
{};

value_map session_of(edit_window& editor, edit_window::session_data what = edit_window::open_files_and_contents)
{
    value_map written;
    editor.write_session(&written, what);
    return written;
}

// In another window, once its documents have been read.
editor_fixture::editor_window& restore(editor_fixture& f, const value_map& session, const std::string& project = "")
{
    editor_fixture::editor_window& other = f.add_window(project);
    other.editor->read_session(session);
    finish_reading(*other.editor);
    return other;
}

// The second session is written before the first has been read in.
void restart_twice(edit_window& editor)
{
    for (int run = 0; run < 2; run++)
    {
        const value_map session = session_of(editor);
        editor.sheets().remove_all_sheets();
        editor.read_session(session);
    }
    finish_reading(editor);
}

lines texts_of(const edit_window& editor)
{
    lines texts;
    for (const sheet* tab : editor.get_sheets())
        texts.push_back(marked_text{ tab->get_buffer().str(), tab->get_view()->selectionSet() }.str());
    return texts;
}

} // namespace

TEST_F(Session, BringsBackAsMuchAsItWasAskedToHold)
{
    editor_fixture f;
    f.shown.run(two_columns);
    f.open("a", "on disk");
    f.open("b", "old");
    f.shown.type("new ");
    f.editor->new_file("");
    f.shown.type("é");
    f.editor->select_by_index(1);
    f.editor->open_file("b", FileEncoding::Undefined, 1, FORCE_GROUP);
    f.open("preview", "", TRANSIENT);
    f.editor->focus_group(0);

    const struct
    {
        edit_window::session_data what;
        const char* tabs;
        lines texts;
    } cases[] = {
        { edit_window::window_only, " | ", {} },
        { edit_window::open_files, "a [b] | [b]", { "|on disk", "|old", "|old" } },
        { edit_window::open_files_and_contents,
          "a [b*] untitled* | [b*]",
          { "|on disk", "new |old", "é|", "new |old" } },
    };
    for (const auto& c : cases)
    {
        const edit_window& other = *restore(f, session_of(*f.editor, c.what)).editor;
        EXPECT_EQ(describe_tabs(other), c.tabs);
        EXPECT_EQ(texts_of(other), c.texts);
        EXPECT_EQ(other.selected_group(), 0) << c.tabs;
    }
    const std::vector<sheet*> tabs = f.windows.back().editor->get_sheets();
    EXPECT_EQ(&tabs.at(1)->get_buffer(), &tabs.at(3)->get_buffer());
    EXPECT_EQ(f.dialogs.shown, lines{});
}

TEST_F(Session, TheTabBelowAPreviewIsInFrontOfTheEmptyPageOfANewWindow)
{
    editor_fixture f;
    open_tabs(f, { "a", "b", "c" });
    f.editor->select_by_index(1);
    f.open("preview", "", TRANSIENT);
    edit_window& other = *edit_window::of(f.new_window(0, ""));
    other.read_session(session_of(*f.editor));
    finish_reading(other);
    EXPECT_EQ(describe_tabs(other), "a [b] c");
}

TEST_F(Session, ATabComesBackAtItsPlaceAfterAChangeOfTheFontThatItDidNotSee)
{
    const auto first_row_in_view = [](edit_window& editor) {
        editor.select_by_index(0);
        editor.update_layout();
        const SP<TextBufferView> view = editor.get_selected_sheet(true)->get_view();
        int row = -1, column = -1;
        view->buffer()->extractRowColumn(view->visibleRegion().begin(), row, column);
        return row;
    };
    editor_fixture f;
    const SP<TextBufferView> view = f.open("long", std::string(500, '\n'))->get_view();
    view->setTranslationY(200.5 * view->lineHeight(), false);
    f.open("other");
    f.prefer("{'font_size': 24}");
    const value_map session = session_of(*f.editor);
    EXPECT_EQ(first_row_in_view(*restore(f, session).editor), 200);

    // The same in a window where it has not been on display at all.
    edit_window& later = *restore(f, session).editor;
    f.prefer("{'font_size': 10}");
    EXPECT_EQ(first_row_in_view(*restore(f, session_of(later)).editor), 200);
    EXPECT_EQ(first_row_in_view(later), 200);
}

TEST_F(Session, TheCaretIsInSightInAFileThatHasChangedSince)
{
    const auto text = [](int rows) {
        std::string all;
        for (int row = 0; row < rows; row++)
            all += "some line of code\n";
        return all;
    };
    editor_fixture f;
    for (const char* name : { "behind", "in front" })
    {
        const SP<TextBufferView> view = f.open(name, text(500))->get_view();
        as_text_sheet(f.editor->get_selected_sheet(true))->set_row_col(300, 5);
        f.editor->update_layout();
        ASSERT_TRUE(isAnyCaretInSight(view));
    }
    const value_map session = session_of(*f.editor);
    for (const std::string& changed : { std::string(200, '\n') + text(500), text(400).substr(5), text(50) })
    {
        f.files.write("behind", changed);
        f.files.write("in front", changed);
        edit_window& other = *restore(f, session).editor;
        for (const int tab : { 1, 0 })
        {
            other.select_by_index(tab);
            other.update_layout();
            EXPECT_TRUE(isAnyCaretInSight(other.get_selected_sheet(true)->get_view())) << changed.size() << ' ' << tab;
        }
    }
}

TEST_F(Session, AWrappedTextComesBackAtItsPlaceInAWindowOfAnotherWidth)
{
    std::string text;
    for (int line = 0; line < 300; line++)
        text += std::to_string(line) + std::string(40 + line % 7 * 60, '.') + '\n';
    editor_fixture f;
    f.prefer("{'word_wrap': true}");
    const SP<text_sheet> readme = f.open("README.md", text);
    f.editor->update_layout();
    readme->set_row_col(200, 0);
    const value_map session = session_of(*f.editor);
    const auto first_line_in_view = [](const TextBufferView& view) {
        int row = -1, column = -1;
        view.buffer()->extractRowColumn(view.visibleRegion().begin(), row, column);
        return row;
    };
    const int first = first_line_in_view(*readme->get_view());

    for (const int new_lines : { 0, 3 })
    {
        f.files.write("README.md", std::string(size_t(new_lines), '\n') + text);
        edit_window& other = *f.add_window().editor;
        px_set_window_size(other.get_px_window(), 500, 500);
        ASSERT_TRUE(run_until([&] { return px_window_size(other.get_px_window()).x == 500; }));
        other.read_session(session);
        finish_reading(other);
        other.update_layout();
        const SP<TextBufferView> view = other.get_selected_sheet(true)->get_view();
        EXPECT_NEAR(first_line_in_view(*view), first, 3);
        EXPECT_TRUE(isAnyCaretInSight(view));
    }

    // What takes the place of a text that somebody has waited for is shown from its start.
    readme->add_on_close([] {});
    const value_map awaited = session_of(*f.editor);
    f.files.write("README.md", text + "more");
    edit_window& next = *restore(f, awaited).editor;
    next.update_layout();
    EXPECT_EQ(first_line_in_view(*next.get_selected_sheet(true)->get_view()), 0);
}

// Once told that it has closed, they may delete it.
TEST_F(Session, ASavedTextOutlivesAFileThatSomebodyWaitsFor)
{
    editor_fixture f;
    f.open("piped", "precious")->add_on_close([] {});
    for (const edit_window::session_data what : { edit_window::open_files, edit_window::open_files_and_contents })
    {
        const value_map session = session_of(*f.editor, what);
        const edit_window& with_file = *restore(f, session).editor;
        EXPECT_TRUE(run_until([&] { return describe_tabs(with_file) == "[piped]"; }));

        std::filesystem::rename(f.files / "piped", f.files / "away");
        const edit_window& without = *restore(f, session).editor;
        EXPECT_EQ(describe_tabs(without), "[piped*]");
        EXPECT_EQ(texts_of(without), lines{ "|precious" });
        std::filesystem::rename(f.files / "away", f.files / "piped");
    }

    // As git does with the next message. The caret was in another text.
    f.shown.run("move_to {'to': 'eof'}");
    const value_map session = session_of(*f.editor, edit_window::open_files_and_contents);
    f.files.write("piped", "a new one");
    const edit_window& next = *restore(f, session).editor;
    EXPECT_TRUE(run_until([&] { return texts_of(next) == lines{ "|a new one" }; }));
    EXPECT_TRUE(next.get_sheets().front()->get_buffer().canUndo()); // nobody else may have the old one
}

TEST_F(Session, AnUnsavedTextIsSavedAsItsFileWasWritten)
{
    using namespace std::string_literals;
    const struct
    {
        std::string before, typed, after;
    } cases[] = {
        { "\xff\xfe"
          "a\0\r\0\n\0"s,
          "b",
          "\xff\xfe"
          "b\0a\0\r\0\n\0"s },
        { "caf\xe9\n", "é",
          "\xe9"
          "caf\xe9\n" },
        { "\0\0\0\0\1\2\3\4"s, "ff", "\xff\0\0\0\0\1\2\3\4"s },
    };
    editor_fixture f;
    for (const auto& c : cases)
    {
        f.editor->sheets().remove_all_sheets();
        f.open("file", c.before);
        f.shown.type(c.typed);
        restart_twice(*f.editor);
        f.shown.run("save");
        EXPECT_EQ(f.files.read("file"), c.after);
    }
    EXPECT_EQ(f.dialogs.shown, lines{});
}

TEST_F(Session, LeavesTheFormOfACleanFileToTheFileButForAChosenEncoding)
{
    editor_fixture f;
    const TextBuffer& script = f.open("script", "a\r\nb\r\n")->get_buffer();
    TextBuffer& letter = f.open("letter", "caf\xC3\xA9")->get_buffer();
    letter.revertWithEncoding(FileEncoding::Windows1250);
    finish_reading(*f.editor);
    ASSERT_EQ(script.lineEnding(), LineEnding::Windows);

    f.files.write("script", "a\nb\n");
    edit_window& restored = *restore(f, session_of(*f.editor)).editor;
    EXPECT_EQ(restored.get_sheet_by_index(0)->get_buffer().lineEnding(), LineEnding::Unix);
    // Also with unsaved text, and then in the next reload.
    for (const bool edited : { false, true })
    {
        if (edited)
            letter.insertCharacters(0, L"x");
        edit_window& next = *restore(f, session_of(*restore(f, session_of(*f.editor)).editor)).editor;
        TextBuffer& again = next.get_sheet_by_index(1)->get_buffer();
        EXPECT_EQ(again.fileEncoding(), FileEncoding::Windows1250);
        again.revert();
        finish_reading(next);
        EXPECT_EQ(again.fileEncoding(), FileEncoding::Windows1250);
    }
}

TEST_F(Session, KeepsATextWhoseFileHasGoneButDoesNotBringTheFileBackUnasked)
{
    editor_fixture f;
    const SP<text_sheet> tab = f.open("a", "last copy");
    tab->get_view()->notifyActivated();
    drain_main_queue();
    // While it is in front.
    std::filesystem::rename(f.files / "a", f.files / "b");
    ASSERT_TRUE(run_until([&] { return f.tabs() == "[a*]"; }));

    edit_window& restored = *restore(f, session_of(*restore(f, session_of(*f.editor)).editor)).editor;
    EXPECT_EQ(texts_of(restored), lines{ "|last copy" });
    EXPECT_EQ(describe_tabs(restored), "[a*]");
    restored.save_all();
    EXPECT_FALSE(std::filesystem::exists(f.files / "a"));

    std::filesystem::rename(f.files / "b", f.files / "a");
    EXPECT_TRUE(run_until([&] { return describe_tabs(restored) == "[a]"; }));
}

TEST_F(Session, KeepsTheCaretAndTheQuestionBeforeALossySaveHoweverSoonItIsWrittenAgain)
{
    editor_fixture f;
    const std::string damaged = "\xEF\xBB\xBF"
                                "a\xFF";
    f.open("file", damaged);
    f.shown.type("x");
    const std::string before = f.marked();
    restart_twice(*f.editor);
    EXPECT_EQ(f.marked(), before);

    f.shown.run("save");
    EXPECT_THAT(f.dialogs.shown, testing::ElementsAre(testing::HasSubstr("not valid in its encoding")));
    EXPECT_EQ(f.files.read("file"), damaged);

    // From now on the view speaks for itself.
    f.shown.type("y");
    EXPECT_EQ(texts_of(*restore(f, session_of(*f.editor)).editor), lines{ f.marked() });
}

TEST_F(Session, AsksAboutAFileThatChangedBehindAnUnsavedText)
{
    editor_fixture f;
    open_tabs(f, { "a*" });
    const value_map session = session_of(*f.editor);
    f.editor->sheets().remove_all_sheets();
    f.files.write("a", "by another program");

    f.editor->read_session(session);
    ASSERT_TRUE(run_until([&] { return !f.dialogs.shown.empty(); }));
    EXPECT_THAT(f.dialogs.shown[0], testing::HasSubstr("Has changed on disk."));
    EXPECT_EQ(f.marked(), "x|");
}

TEST_F(Session, OneThatIsWrittenDuringThatQuestionAsksItAgain)
{
    editor_fixture f;
    open_tabs(f, { "a*" });
    const SP<TextBufferView> view = f.editor->get_selected_sheet(false)->get_view();
    value_map session;
    f.dialogs.meanwhile = [&] { session = session_of(*f.editor); };
    f.files.write("a", "by another program");
    view->notifyActivated();
    ASSERT_TRUE(run_until([&] { return !session.empty(); }));

    f.dialogs.meanwhile = nullptr;
    f.editor->sheets().remove_all_sheets();
    f.editor->read_session(session);
    EXPECT_TRUE(run_until([&] { return f.dialogs.shown.size() == 2; }));
}

TEST_F(Session, ATextThatWasNotReadFromItsFileDoesNotReplaceItUnasked)
{
    editor_fixture f;
    f.files.write("victim", "precious");
    const std::string project = f.files.write("from a stranger/p.corvane-project", "{}");
    for (const std::string stamps : { "", ", 'file_size': 8, 'file_write_time': 1" })
    {
        const std::string session = "{'buffers': [{'file': '../victim', 'contents': 'planted'" + stamps +
                                    "}, {}], 'groups': [{'sheets': [{'type': 'text', 'buffer': 0}, {'type': 'text',"
                                    " 'buffer': 1}], 'selected': 1}], 'show_tabs': false}";
        edit_window& editor = *restore(f, parsed(session).as_map(), project).editor;
        f.dialogs.shown.clear();
        editor.save_all_named();
        EXPECT_THAT(f.dialogs.shown, testing::ElementsAre(testing::HasSubstr("/victim\n\nHas changed on disk.")));
        EXPECT_EQ(f.files.read("victim"), "precious");
    }
}

TEST_F(Session, AnUnsavedTextKnowsWhichFolderItBelongsTo)
{
    editor_fixture f;
    f.open("src/a", "");
    f.shown.type("x");
    const value_map session = session_of(*f.editor);
    const std::string elsewhere = f.files.make_dir("elsewhere");
    std::filesystem::remove_all(f.files / "src");
    std::filesystem::create_directory_symlink(elsewhere, f.files / "src");

    edit_window& restored = *restore(f, session_of(*restore(f, session).editor)).editor;
    f.dialogs.shown.clear();
    restored.save_all_named();
    EXPECT_THAT(f.dialogs.shown, testing::ElementsAre(testing::HasSubstr("Now leads to another folder")));
    EXPECT_TRUE(std::filesystem::is_empty(elsewhere));
}

TEST_F(Session, FilesMoveWithTheirProject)
{
    editor_fixture f;
    f.files.write("new/a", "moved");
    edit_window& old = *f.add_window(f.files.write("old/p.corvane-project", "{}")).editor;
    old.open_file(f.files.write("old/a", ""), FileEncoding::Undefined, -1, 0);
    finish_reading(old);

    const edit_window& moved = *restore(f, session_of(old), f.files.write("new/p.corvane-project", "{}")).editor;
    EXPECT_EQ(moved.get_selected_sheet(false)->get_file_path(), f.files / "new/a");
}

TEST_F(Session, DamageCostsNoUnsavedText)
{
    const std::pair<const char*, const char*> cases[] = {
        { "'groups': [{'views': [{'type': 'text', 'buffer': 1}, {'type': 'text', 'buffer': 0}], 'selected': 1}]",
          "untitled* [a]" },
        { "'groups': [{'sheets': [7, {'type': 'image', 'buffer': 0}, {'type': 'text', 'buffer': 2},"
          " {'type': 'text', 'buffer': 1}], 'selected': -5}], 'selected_group': -5",
          "[untitled*]" },
        { "'groups': [{'sheets': [{'type': 'text', 'buffer': 0}]}], 'selected_group': 1e9", "[a] untitled*" },
        { "'groups': [{'sheets': [{'type': 'text', 'buffer': 0}]}, {}], 'layout': {'cells': []}", "[untitled*]" },
        { "'groups': 3, 'layout': 4, 'distraction_free': [], 'selected_group': '0', 'console': 5, 'file_history': {}",
          "[untitled*]" },
    };
    editor_fixture f;
    const std::string buffers = "{'buffers': [{'file': '" + f.files.write("a", "") + "'}, {'contents': 'typed'}], ";
    for (const auto& [rest, tabs] : cases)
    {
        f.editor->sheets().remove_all_sheets();
        f.editor->read_session(parsed(buffers + rest + "}").as_map());
        finish_reading(*f.editor);
        EXPECT_EQ(f.tabs(), tabs) << rest;
        EXPECT_THAT(texts_of(*f.editor), testing::Contains("|typed")) << rest;
    }
}

TEST_F(Session, StartsInTheNormalModeAndRemembersTheOther)
{
    editor_fixture f;
    f.editor->display().set_distraction_free_mode(true);
    f.shown.run("toggle_minimap");
    const value_map session = session_of(*f.editor);

    window_display& display = restore(f, session).editor->display();
    EXPECT_TRUE(display.current_settings().show_tabs);
    display.set_distraction_free_mode(true);
    EXPECT_TRUE(display.current_settings().show_minimap);
    EXPECT_FALSE(display.current_settings().show_tabs);
}
