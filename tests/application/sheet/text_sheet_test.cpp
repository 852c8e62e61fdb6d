#include "application/sheet/file_change.h"
#include "application/sheet/file_source.h"
#include "tests/support/as_plain_user.h"
#include "tests/support/editor_fixture.h"
#include "tests/support/full_disk.h"
#include "tests/support/random_input.h"
#include "tests/support/value_literal.h"
#include "ui/settings/setting_or.h"
#include "ui/widgets/scroll_bar_control.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_reader.h"
#include "zuradev/ui/text/editing/scoped_action.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{

constexpr char cpp_syntax[] = "Packages/C++/C++.tmLanguage";

std::string syntax_of(const SP<sheet>& s)
{
    return setting_or<std::string>(*s->get_view()->options(), "syntax");
}

std::string many_lines(int count)
{
    std::string text;
    for (int line = 0; line < count; ++line)
        text += "line " + std::to_string(line) + '\n';
    return text;
}

int top_row(const SP<sheet>& s)
{
    int row = 0, column = 0;
    s->get_buffer().extractRowColumn(s->get_view()->visibleRegion().begin(), row, column);
    return row;
}

// As when the user comes back from another program.
void come_back(editor_fixture& f, const SP<sheet>& s)
{
    s->get_view()->notifyActivated();
    drain_main_queue();
    finish_reading(*f.editor);
}

// What a program writes within a second of a change would count as a part of that.
void make_change_of_its_own(const std::string& path)
{
    static auto time = std::filesystem::file_time_type::clock::now() - std::chrono::hours(24);
    std::filesystem::last_write_time(path, time += std::chrono::minutes(1));
}

using TextSheet = desktop_test;

TEST_F(TextSheet, TakesItsGrammarFromTheNameOrElseTheFirstLine)
{
    editor_fixture f({ "C++" });
    EXPECT_EQ(syntax_of(f.open("a.cpp", "int a;")), cpp_syntax);
    EXPECT_EQ(syntax_of(f.open("vector", "// -*- C++ -*-\nint a;")), cpp_syntax);
    EXPECT_TRUE(f.editor->get_selected_sheet(false)->get_buffer().matchSelector(16, "source.c++"));
    EXPECT_EQ(syntax_of(f.open("a.c", "// -*- C++ -*-\n")), "Packages/C++/C.tmLanguage");
    EXPECT_EQ(syntax_of(f.open("notes", "int a;")), plain_text_syntax);
}

TEST_F(TextSheet, ShowsOnlyTheScrollBarsThatAreWanted)
{
    editor_fixture f;
    const SP<TextBufferView> view = f.open("a.txt", std::string(1000, 'x') + many_lines(200))->get_view();
    const auto bars_with = [&](bool vertical, bool horizontal) {
        view->options()->values["word_wrap"] = false;
        view->options()->values["want_vertical_scroll_bar"] = vertical;
        view->options()->values["want_horizontal_scroll_bar"] = horizontal;
        view->options()->notify_change();
        drain_main_queue();
        control* area = view->control->parent()->parent();
        area->update_layout();
        return std::ranges::count_if(area->children(), [](const SP<control>& child) {
            return dynamic_cast<scroll_bar_control*>(child.get()) != nullptr;
        });
    };
    EXPECT_EQ(bars_with(true, true), 2);
    EXPECT_EQ(bars_with(true, false), 1);
    EXPECT_EQ(bars_with(false, true), 1);
    EXPECT_EQ(bars_with(false, false), 0);
}

TEST_F(TextSheet, LetsTheWindowsSettingsWinOverThoseOfAnyGrammar)
{
    editor_fixture f({ "C++" });
    f.services.write("User/C++.corvane-settings", R"({"tab_size": 3, "rulers": [7]})");
    f.editor->project_settings()->values["tab_size"] = 5;
    const SP<text_sheet> s = f.editor->new_file("");
    f.dialogs.answers = { f.files / "a.cpp" };
    ASSERT_TRUE(s->save(nullptr));

    EXPECT_EQ(*s->get_view()->options()->find("rulers"), parsed("[7]"));
    EXPECT_EQ(s->get_buffer().options.tabSize, 5);
}

TEST_F(TextSheet, PlacesTheCaretOnceTheFileIsRead)
{
    editor_fixture f;
    const struct
    {
        int row, column;
        const char* expected;
    } cases[] = { { 1, 1, "ab\nc|d\nef" }, { 1, 99, "ab\ncd|\nef" }, { 99, 1, "ab\ncd\ne|f" } };
    for (const auto& c : cases)
    {
        f.editor->open_file(f.files.write("a.txt", "ab\ncd\nef"), FileEncoding::Undefined, -1, 0)
            ->set_row_col(c.row, c.column);
        finish_reading(*f.editor);
        EXPECT_EQ(f.marked(), c.expected);
        f.editor->close_file();
    }

    const SP<text_sheet> preview =
        f.editor->open_file(f.files.write("long.txt", many_lines(1000)), FileEncoding::Undefined, -1, TRANSIENT);
    preview->set_row_col(500, 0);
    finish_reading(*f.editor);
    f.editor->update_layout();
    const double rows_in_view = preview->get_view()->viewport.height / preview->get_view()->lineHeight();
    EXPECT_NEAR(top_row(preview), 500 - rows_in_view / 2, 2);
}

TEST_F(TextSheet, LeavesNoAutomaticIndentationWhereItIsSentAwayFrom)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "  a");
    f.shown.key("ctrl+end");
    f.shown.key("enter");
    ASSERT_EQ(f.marked(), "  a\n  |");
    s->set_row_col(0, 2);
    EXPECT_EQ(f.marked(), "  |a\n");
}

TEST_F(TextSheet, KeepsItsPlaceInClonesAndInTabsThatASessionLeavesHidden)
{
    editor_fixture f;
    const SP<text_sheet> original = f.open("long.txt", many_lines(1000));
    original->get_view()->options()->values["tab_size"] = 7;
    original->set_row_col(500, 2);
    ASSERT_TRUE(f.shown.finish_animations());
    const int row = top_row(original);
    ASSERT_GT(row, 400);

    const SP<sheet> twin = f.editor->clone_file();
    f.editor->update_layout();
    EXPECT_EQ(top_row(twin), row);
    EXPECT_EQ(twin->get_view()->selectionSet(), original->get_view()->selectionSet());
    EXPECT_EQ(setting_or(*twin->get_view()->options(), "tab_size", 0), 7);

    f.open("other.txt");
    value_map session;
    f.editor->write_session(&session, edit_window::open_files);
    edit_window& restored = *f.add_window().editor;
    restored.read_session(session);
    finish_reading(restored);
    ASSERT_EQ(describe_tabs(restored), "long.txt long.txt [other.txt]");
    for (int tab : { 0, 1 })
    {
        restored.select_by_index(tab);
        restored.update_layout();
        EXPECT_EQ(top_row(restored.get_sheet_by_index(tab)), row) << tab;
    }
}

TEST_F(TextSheet, StaysUnsavedAndSaysSoWhenTheDiskIsFull)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "old text");
    f.editor->clone_file();
    f.shown.type("new ");
    int saves = 0;
    s->add_on_post_save([&] { ++saves; });
    {
        const full_disk disk(4);
        EXPECT_FALSE(s->save(nullptr));
        f.dialogs.answers = { f.files / "b.txt", "save" };
        EXPECT_FALSE(s->save_as(nullptr));
        EXPECT_FALSE(s->can_close(nullptr));
    }
    EXPECT_THAT(f.dialogs.shown, ElementsAre(HasSubstr("error: Unable to save " + f.files / "a.txt"), "save as: a.txt",
                                             HasSubstr("error: Unable to save " + f.files / "b.txt"), "unsaved: a.txt",
                                             HasSubstr("error: ")));
    EXPECT_EQ(saves, 3);
    EXPECT_EQ(f.tabs(), "a.txt* [a.txt*]");
    EXPECT_EQ(f.files.read("a.txt"), "old text");

    // It still knows its file, and takes that for unchanged.
    f.dialogs.shown.clear();
    come_back(f, s);
    f.shown.run("save");
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
    EXPECT_EQ(f.files.read("a.txt"), "new old text");
    EXPECT_EQ(f.tabs(), "a.txt [a.txt]");
}

TEST_F(TextSheet, AsksBeforeEverySaveThatWouldDestroyBytes)
{
    editor_fixture f;
    const std::string damaged = "\xEF\xBB\xBF"
                                "a\xFF";
    const SP<text_sheet> s = f.open("a.txt", damaged);

    // Neither a save under its own name, nor one under another that failed, gets round the question.
    f.dialogs.answers = { "cancel", f.files / "a.txt", "cancel", f.files / "a.txt/b", "cancel" };
    EXPECT_FALSE(s->save(nullptr));
    EXPECT_FALSE(s->save_as(nullptr));
    EXPECT_FALSE(s->save_as(nullptr));
    EXPECT_FALSE(s->save(nullptr));
    const auto question = HasSubstr("not valid in its encoding");
    EXPECT_THAT(f.dialogs.shown,
                ElementsAre(question, "save as: a.txt", question, "save as: a.txt", HasSubstr("error: "), question));
    EXPECT_EQ(f.files.read("a.txt"), damaged);

    f.dialogs.answers = { "ok" };
    EXPECT_TRUE(s->save(nullptr));
}

TEST_F(TextSheet, AsksBeforeASaveOverAnotherProgramsWork)
{
    editor_fixture f;
    const std::string question = "question: " + f.files / "a.txt" + "\n\nHas changed on disk.\nDo you want to ";
    const SP<text_sheet> s = f.open("a.txt", "one");
    f.shown.type("my ");
    f.files.write("a.txt", "theirs");
    EXPECT_FALSE(s->save(nullptr));
    come_back(f, s); // from the question
    EXPECT_THAT(f.dialogs.shown, ElementsAre(question + "overwrite it?"));
    EXPECT_EQ(f.files.read("a.txt"), "theirs");
    EXPECT_EQ(f.tabs(), "[a.txt*]");

    // To keep the text is not yet to replace theirs.
    make_change_of_its_own(f.files.write("a.txt", "theirs again"));
    f.dialogs.answers = { "cancel", "ok" };
    come_back(f, s);
    EXPECT_TRUE(s->save(nullptr));
    EXPECT_EQ(f.files.read("a.txt"), "my one");
    EXPECT_THAT(f.dialogs.shown,
                ElementsAre(question + "overwrite it?", question + "reload it?", question + "overwrite it?"));

    // The dialog for the name asks about a file that is there.
    f.dialogs.shown.clear();
    f.dialogs.answers = { f.files.write("b.txt", "other") };
    EXPECT_TRUE(s->save_as(nullptr));
    EXPECT_THAT(f.dialogs.shown, ElementsAre("save as: a.txt"));

    // A clean text has nothing to replace that with.
    f.dialogs.shown.clear();
    f.files.write("b.txt", "newer");
    EXPECT_FALSE(s->save(nullptr));
    EXPECT_TRUE(run_until([&] { return s->get_buffer().str() == L"newer"; }));
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
}

TEST_F(TextSheet, AsksWhenALinkLeadsANewNameToAnotherFolder)
{
    namespace fs = std::filesystem;
    editor_fixture f;
    f.files.write("elsewhere/old", "");
    fs::create_symlink("elsewhere/new", f.files / "new");
    fs::create_symlink("elsewhere/old", f.files / "old");
    fs::create_directory_symlink("elsewhere", f.files / "folder");
    const auto is_asked = [&](const SP<text_sheet>& s, const std::string& name) {
        f.dialogs.shown.clear();
        f.dialogs.answers = { f.files / name, "cancel" };
        const bool saved = s->save_as(nullptr);
        f.dialogs.answers.clear();
        EXPECT_EQ(f.dialogs.shown.size(), saved ? 1u : 2u);
        EXPECT_THAT(f.dialogs.shown.back(), HasSubstr(saved ? "save as" : "another folder: " + f.files / "elsewhere"));
        return !saved;
    };

    const SP<text_sheet> fresh = f.editor->new_file("");
    f.shown.type("x");
    EXPECT_TRUE(is_asked(fresh, "new"));
    EXPECT_EQ(f.tabs(), "[untitled*]");
    EXPECT_FALSE(fs::exists(f.files / "elsewhere/new"));
    // These the user has seen in the dialog, or has been asked about there.
    EXPECT_FALSE(is_asked(fresh, "folder/newer"));
    EXPECT_FALSE(is_asked(fresh, "old"));

    const SP<text_sheet> opened = f.open("src/a.txt", "text");
    fs::remove_all(f.files / "src");
    fs::create_directory_symlink("elsewhere", f.files / "src");
    EXPECT_TRUE(is_asked(opened, "src/b.txt"));
    EXPECT_FALSE(is_asked(opened, "b.txt"));
}

TEST_F(TextSheet, AsksBeforeClosingOnlyWhenSomethingWouldBeLost)
{
    editor_fixture f;
    const SP<text_sheet> s = f.editor->new_file("");
    s->get_buffer().markDirty();
    EXPECT_TRUE(s->can_close(nullptr));
    EXPECT_THAT(f.dialogs.shown, IsEmpty());

    f.shown.type("x");
    f.dialogs.answers = { "cancel", "save", "cancel", "discard", "save", f.files / "Makefile" };
    for (bool closes : { false, false, true, true })
        EXPECT_EQ(s->can_close(nullptr), closes);
    EXPECT_EQ(f.dialogs.shown.front(), "unsaved: New file");
    EXPECT_EQ(f.files.read("Makefile"), "x");
    EXPECT_EQ(f.tabs(), "[Makefile]");

    // Such as a report, which somebody keeps and goes on with.
    const SP<text_sheet> report = f.editor->new_file("");
    report->get_buffer().scratch = true;
    f.shown.type("x");
    EXPECT_FALSE(report->can_close_will_prompt());
    f.dialogs.answers = { f.files / "report" };
    EXPECT_TRUE(report->save(nullptr));
    EXPECT_EQ(f.tabs(), "Makefile [report]");
    f.shown.type("x");
    EXPECT_TRUE(report->can_close_will_prompt());
}

TEST_F(TextSheet, FollowsChangesOnDiskButReplacesTypingOnlyWhenAllowed)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "one");
    f.files.write("a.txt", "second");
    come_back(f, s);
    EXPECT_EQ(f.marked(), "|second");
    EXPECT_THAT(f.dialogs.shown, IsEmpty());

    f.shown.type("my ");
    f.files.write("a.txt", "the third");
    come_back(f, s);
    come_back(f, s);
    EXPECT_EQ(f.marked(), "my |second");
    EXPECT_THAT(f.dialogs.shown,
                ElementsAre("question: " + f.files / "a.txt" + "\n\nHas changed on disk.\nDo you want to reload it?"));

    // Also while the other program still has it open.
    std::fstream writer(f.files / "a.txt");
    writer << "and the fourth" << std::flush;
    make_change_of_its_own(f.files / "a.txt");
    f.dialogs.answers = { "ok" };
    come_back(f, s);
    EXPECT_EQ(s->get_buffer().str(), L"and the fourth");
    EXPECT_EQ(f.tabs(), "[a.txt]");
}

// As into a log.
TEST_F(TextSheet, TakesAnAnswerAlsoForWhatAProgramGoesOnToWrite)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("log", "one\n");
    f.shown.type("my ");
    const auto write_on = [&] { std::ofstream(f.files / "log", std::ios::app) << "more\n"; };
    f.dialogs.meanwhile = write_on;
    const auto come_back_twice = [&] {
        for (int i = 0; i < 2; i++)
        {
            write_on();
            come_back(f, s);
        }
    };
    come_back_twice();
    EXPECT_FALSE(s->save(nullptr));
    come_back_twice();

    s->get_buffer().addPreSaveCallback(&f, write_on);
    f.dialogs.answers = { "ok", "ok" };
    EXPECT_TRUE(s->save(nullptr));
    EXPECT_EQ(f.files.read("log"), "my one\n");
    EXPECT_THAT(f.dialogs.shown, ElementsAre(HasSubstr("reload it?"), HasSubstr("overwrite it?"),
                                             HasSubstr("overwrite it?"), HasSubstr("overwrite it?")));
}

TEST_F(TextSheet, FollowsAFormatterWhileItHasTheFocus)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "one");
    come_back(f, s);
    f.shown.type("my ");
    ASSERT_TRUE(s->save(nullptr));
    f.files.write("a.txt", "My one.");
    EXPECT_TRUE(run_until([&] { return s->get_buffer().str() == L"My one."; }));
}

TEST_F(TextSheet, ReloadsAfterTheClickThatBroughtTheFocus)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "one");
    f.files.write("a.txt", "second");
    {
        const ScopedAction mouse_selection("", &s->get_buffer());
        come_back(f, s);
    }
    EXPECT_TRUE(run_until([&] { return s->get_buffer().str() == L"second"; }));
}

TEST_F(TextSheet, CountsAsUnsavedOnlyWhenAFileThatWasThereHasGone)
{
    editor_fixture f;
    const SP<text_sheet> never_there = f.editor->open_file(f.files / "new.txt", FileEncoding::Undefined, -1, 0);
    const SP<text_sheet> deleted = f.open("a.txt", "text");
    for (const bool is_folder_now : { false, true }) // as in another branch
    {
        std::filesystem::remove(f.files / "a.txt");
        if (is_folder_now)
            std::filesystem::create_directory(f.files / "a.txt");
        come_back(f, never_there);
        come_back(f, deleted);
        EXPECT_TRUE(run_until([&] { return f.tabs() == "new.txt [a.txt*]"; }));
        EXPECT_EQ(f.marked(), "|text");

        std::filesystem::remove(f.files / "a.txt");
        f.files.write("a.txt", "text");
        come_back(f, deleted);
        EXPECT_TRUE(run_until([&] { return f.tabs() == "new.txt [a.txt]"; }));
    }

    f.files.write("a.txt", "is back");
    come_back(f, deleted);
    EXPECT_TRUE(run_until([&] { return f.marked() == "|is back"; }));
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
}

TEST_F(TextSheet, LooksAtTheFilesOfAllTabsWhenItsWindowGetsTheFocus)
{
    editor_fixture f;
    f.open("project/src/a.txt", "text");
    f.open("b.txt");
    std::filesystem::rename(f.files / "project", f.files / "renamed"); // of which nothing in "src" tells
    f.editor->input_focus_gained();
    EXPECT_TRUE(run_until([&] { return f.tabs() == "a.txt* [b.txt]"; }));
}

TEST_F(TextSheet, HearsOfTheFileToWhichALinkLeadsByNow)
{
    namespace fs = std::filesystem;
    editor_fixture f;
    f.files.make_dir("old");
    f.files.write("new/a.txt", "second");
    fs::create_directory_symlink("old", f.files / "current");
    const SP<text_sheet> s = f.open("current/a.txt", "one");
    fs::remove(f.files / "current");
    fs::create_directory_symlink("new", f.files / "current");
    come_back(f, s);
    EXPECT_TRUE(run_until([&] { return f.marked() == "|second"; }));
    drain_main_queue();
    f.files.write("new/a.txt", "the third");
    EXPECT_TRUE(run_until([&] { return f.marked() == "|the third"; }));

    // Whoever has refused to save there is not asked about the same file again.
    f.shown.type("my ");
    fs::remove(f.files / "current");
    fs::create_directory_symlink("old", f.files / "current");
    EXPECT_FALSE(s->save(nullptr));
    come_back(f, s);
    EXPECT_THAT(f.dialogs.shown, ElementsAre(HasSubstr("Has changed on disk.\nDo you want to overwrite it?")));
}

TEST_F(TextSheet, TakesAFileThatCannotBeReadForOneThatHasGone)
{
    namespace fs = std::filesystem;
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "one");
    come_back(f, s);
    fs::permissions(f.files.path(), fs::perms::all);
    const as_plain_user user;

    // As some generators make their files.
    f.files.write("new", "second");
    fs::permissions(f.files / "new", fs::perms::none);
    fs::rename(f.files / "new", f.files / "a.txt");
    EXPECT_TRUE(run_until([&] { return f.tabs() == "[a.txt*]"; }));
    come_back(f, s);
    EXPECT_EQ(f.marked(), "|one");

    fs::permissions(f.files / "a.txt", fs::perms::all);
    EXPECT_TRUE(run_until([&] { return f.marked() == "|second"; }));
    EXPECT_EQ(f.tabs(), "[a.txt]");
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
    EXPECT_THAT(f.services.shown_errors(), IsEmpty());
}

// Otherwise each return to its window would read it again, and show the error again.
TEST_F(TextSheet, TakesAFileForOneThatCannotBeReadWhateverItsRightsSay)
{
    const as_plain_user user;
    const char* const memory_of_init = "/proc/1/maps";
    if (access(memory_of_init, R_OK) != 0 || std::ifstream(memory_of_init).is_open())
        GTEST_SKIP() << "the first process is this user's own";
    EXPECT_EQ(examine_change(memory_of_init, file_info(), examineFile(memory_of_init)), file_state::gone);
}

TEST_F(TextSheet, FollowsWhatTheEditorItselfWritesAlsoBehindOtherTabs)
{
    editor_fixture f;
    const SP<text_sheet> behind = f.open("a.txt", "one");
    f.open("b.txt");
    ASSERT_TRUE(write_file((f.files / "a.txt").c_str(), "second", 6));
    EXPECT_TRUE(run_until([&] { return behind->get_buffer().str() == L"second"; }));

    edit_window& other = *f.add_window().editor;
    const SP<text_sheet> twin = other.open_file(f.files / "a.txt", FileEncoding::Undefined, -1, 0);
    finish_reading(other);
    twin->get_buffer().insertCharacters(0, L"the ");
    ASSERT_TRUE(twin->save(nullptr));
    EXPECT_TRUE(run_until([&] { return behind->get_buffer().str() == L"the second"; }));
}

TEST_F(TextSheet, TakesNoHalfOfAFileThatIsBeingWrittenAnew)
{
    editor_fixture f;
    const std::string old = many_lines(400);
    std::string indented;
    for (const char c : old)
        indented += c == 'l' ? "        l" : std::string(1, c);
    const std::pair<std::string, int> cases[] = {
        { "new line\n" + old.substr(0, old.size() - 20), 381 },
        { indented, 380 }, // half of it is longer than the old text
    };
    for (const auto& [fresh, row] : cases)
    {
        const SP<text_sheet> s = f.open("a.txt", old);
        come_back(f, s);
        s->set_row_col(380, 0);
        {
            const unique_fd file(open((f.files / "a.txt").c_str(), O_WRONLY | O_TRUNC));
            for (const size_t written : { size_t(0), fresh.size() * 3 / 5 })
            {
                ASSERT_TRUE(write_fully(file.get(), fresh.data(), written));
                come_back(f, s);
                run_for(std::chrono::milliseconds(300));
                EXPECT_EQ(toUtf8(s->get_buffer().str()), old);
            }
            ASSERT_TRUE(
                write_fully(file.get(), fresh.data() + fresh.size() * 3 / 5, fresh.size() - fresh.size() * 3 / 5));
        }
        EXPECT_TRUE(run_until([&] { return toUtf8(s->get_buffer().str()) == fresh; }));
        int caret_row = 0, column = 0;
        s->get_buffer().extractRowColumn(s->get_view()->selectionSet().front().b, caret_row, column);
        EXPECT_EQ(caret_row, row);
        f.editor->close_file();
    }

    const SP<text_sheet> s = f.open("a.txt", old);
    come_back(f, s);
    // One that stays empty is not waited for for ever.
    f.files.write("a.txt", "");
    EXPECT_TRUE(run_until([&] { return s->get_buffer().size() == 0; }));
}

TEST_F(TextSheet, AsksNothingOnTopOfAnotherQuestion)
{
    editor_fixture f;
    const SP<text_sheet> s = f.open("a.txt", "one");
    f.shown.type("my ");
    f.files.write("a.txt", "theirs");
    f.dialogs.meanwhile = [&] {
        f.dialogs.meanwhile = nullptr;
        come_back(f, s);
        run_for(std::chrono::milliseconds(200));
    };
    f.shown.run("close_file");
    EXPECT_THAT(f.dialogs.shown, ElementsAre("unsaved: a.txt"));
    come_back(f, s);
    EXPECT_THAT(f.dialogs.shown, ElementsAre("unsaved: a.txt", HasSubstr("reload it?")));
}

TEST_F(TextSheet, SaysHowMixedLineEndingsWillBeSaved)
{
    editor_fixture f;
    const std::pair<const char*, const char*> cases[] = {
        { "a\r\nb\r\nc\n", "Mixed line endings: saving writes CR LF" },
        { "a\nb\n\rc\nd", "Mixed line endings: saving writes LF" },
        { "a\r\nb\r\n", "" },
    };
    for (const auto& [text, message] : cases)
    {
        NotificationManager::instance()->clearStatusMessage();
        f.open("a.txt", text);
        EXPECT_EQ(toUtf8(NotificationManager::instance()->statusMessage()), message);
        f.editor->close_file();
    }
}

// A document in view or behind another tab, and a file to which another program does anything.
class followed_file
{
public:
    explicit followed_file(editor_fixture& f) : f(f), document(f.open("a.txt", on_disk->text))
    {
        come_back(f, document);
        f.open("front.txt");
    }

    void step(random_input& random)
    {
        const auto steps = { &followed_file::rewrite,  &followed_file::replace, &followed_file::move_away,
                             &followed_file::put_back, &followed_file::type,    &followed_file::undo,
                             &followed_file::save,     &followed_file::come,    &followed_file::restart };
        agrees = random.one_in(2);
        (this->*random.pick(steps))();
        if (typed == 0 && on_disk && in_view)
            adopt(*on_disk);
    }

    void expect_in_step()
    {
        TextBuffer& buffer = document->get_buffer();
        const auto is_in_step = [&] {
            return !buffer.isReading() && toUtf8(buffer.str()) == shown &&
                   document->is_dirty() == (typed > 0 || !on_disk) && buffer.source()->isGone() == !on_disk &&
                   int(f.dialogs.shown.size()) == questions;
        };
        EXPECT_TRUE(run_until(is_in_step, std::chrono::seconds(10)))
            << done << ": \"" << toUtf8(buffer.str()) << "\" in place of \"" << shown << "\"";
        EXPECT_EQ(int(f.dialogs.shown.size()), questions) << done;
        drain_main_queue(); // or a look that an edit has caused would find the next change
    }

    std::string done;

private:
    struct version
    {
        bool operator==(const version&) const = default;
        std::string text;
        int number;
    };

    // Each has a length of its own, also with what is typed into it: within a few milliseconds nothing else tells two
    // states of a file apart.
    version make_version() { return { "version " + std::string(size_t(++versions) * 50, '.'), versions }; }

    void rewrite()
    {
        done += " rewrite";
        on_disk = make_version();
        make_change_of_its_own(f.files.write("a.txt", on_disk->text));
    }
    void replace()
    {
        done += " replace";
        on_disk = make_version();
        make_change_of_its_own(f.files.write("b.txt", on_disk->text));
        std::filesystem::rename(f.files / "b.txt", f.files / "a.txt");
    }
    void move_away()
    {
        done += " move_away";
        if (!on_disk)
            return;
        std::filesystem::rename(f.files / "a.txt", f.files / "away.txt");
        away = std::exchange(on_disk, std::nullopt);
        refused.reset();
    }
    void put_back()
    {
        done += " put_back";
        if (on_disk || !away)
            return;
        std::filesystem::rename(f.files / "away.txt", f.files / "a.txt");
        on_disk = std::exchange(away, std::nullopt);
    }
    void type()
    {
        done += " type";
        document->get_buffer().insertCharacters(0, L"x");
        shown.insert(0, "x");
        typed++;
    }
    void undo()
    {
        done += " undo";
        if (typed == 0)
            return;
        for (; typed > 0; typed--)
        {
            document->get_buffer().undo();
            shown.erase(0, 1);
        }
        if (on_disk)
            adopt(*on_disk);
    }
    void save()
    {
        done += agrees ? " save" : " try_to_save";
        const bool saves = !on_disk || on_disk == known || (typed > 0 && answer());
        EXPECT_EQ(document->save(nullptr), saves);
        if (!saves)
            return typed > 0 ? void() : adopt(*on_disk);
        adopt({ shown, ++versions });
        on_disk = known;
        typed = 0;
    }
    void come()
    {
        done += agrees ? " reload" : " come";
        const bool is_asked = typed > 0 && on_disk && on_disk != known && on_disk != refused;
        if (is_asked && answer())
            typed = 0;
        if (std::exchange(in_view, true))
            document->get_view()->notifyActivated();
        else
            f.editor->select_sheet(document.get());
        drain_main_queue();
    }
    // The tab has then never been shown.
    void restart()
    {
        if (typed > 0)
            return;
        done += " restart";
        f.editor->select_by_index(1);
        value_map session;
        f.editor->write_session(&session, edit_window::open_files_and_contents);
        f.editor->sheets().remove_all_sheets();
        f.editor->read_session(session);
        finish_reading(*f.editor);
        document = as_text_sheet(f.editor->get_sheet_by_index(0));
        in_view = false;
        if (on_disk)
            adopt(*on_disk);
    }

    bool answer()
    {
        questions++;
        f.dialogs.answers = { agrees ? "ok" : "cancel" };
        if (!agrees && typed > 0)
            refused = on_disk;
        return agrees;
    }

    void adopt(const version& read)
    {
        known = read;
        shown = read.text;
        refused.reset();
    }

    editor_fixture& f;
    int versions = 0;
    std::optional<version> on_disk = make_version(), away, refused;
    version known = *on_disk; // when it was last read or saved
    std::string shown = known.text;
    int typed = 0; // letters since then
    int questions = 0;
    bool agrees = false;
    bool in_view = false;
    SP<text_sheet> document;
};

TEST_F(TextSheet, StaysInStepWithItsFileWhateverHappensToBoth)
{
    editor_fixture f;
    followed_file file(f);
    random_input random(5);
    while (random.has_time() && !HasFailure())
    {
        file.step(random);
        file.expect_in_step();
    }
}

TEST_F(TextSheet, WritesRestoredTextAgainBeforeItHasBeenRead)
{
    editor_fixture f;
    std::string text = "unsaved";
    for (int i = 0; i < 20'000; i++)
        text += " \u00fc\U0001F600 " + std::to_string(i);
    f.editor->new_file("");
    f.editor->get_selected_sheet(false)->get_buffer().insertCharacters(0, fromUtf8(text));
    value_map first, second;
    f.editor->write_session(&first, edit_window::open_files_and_contents);

    edit_window& restored = *f.add_window().editor;
    restored.read_session(first);
    ASSERT_TRUE(restored.get_sheet_by_index(0)->get_buffer().isReading());
    restored.write_session(&second, edit_window::open_files_and_contents);
    EXPECT_EQ(second["buffers"].as_vector().at(0).as_map().at("contents"), value(text));
    EXPECT_TRUE(restored.get_sheet_by_index(0)->can_close_will_prompt());
}

} // namespace
