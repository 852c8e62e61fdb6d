#include "application/find/file_search.h"
#include "application/panel/output_panel.h"
#include "application/window/file_replacer.h"
#include "application/window/results_tab.h"
#include "application/window/window_folders.h"
#include "tests/application/find/find_fixture.h"
#include "zuradev/core/string_util.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace
{

using testing::EndsWith;
using testing::HasSubstr;

class FindInFiles : public desktop_test
{};

// The last field keeps the focus.
void fill_in(find_fixture& f, const std::string& text, const std::string& where, const std::string& replacement = "")
{
    f.keys("ctrl+shift+f shift+tab");
    for (const std::string& typed : { text, where, replacement })
    {
        f.keys("tab ctrl+a backspace");
        f.shown.type(typed);
    }
}

// Waits for the last line. The paths are from the fixture's folder on.
std::string results(find_fixture& f)
{
    const SP<sheet> tab = f.editor->get_selected_sheet(true);
    const auto is_complete = [&] {
        const std::wstring text = tab->get_buffer().str();
        return text.ends_with(L" file\n") || text.ends_with(L" files\n");
    };
    EXPECT_TRUE(run_until(is_complete));
    std::string text = toUtf8(tab->get_buffer().str());
    zevur::replace(text, f.files.path() + '/', "");
    return text;
}

TEST_F(FindInFiles, ResultsLeadToTheirLines)
{
    find_fixture f;
    f.files.write("src/a.txt", "one\nneedle\n");
    f.files.write("src/skipped.o", "needle");
    f.open("src/b.txt", "saved");
    f.shown.type("needle ");
    f.editor->new_file("");
    f.shown.type("needle");
    fill_in(f, "needle", "<open files>, ");
    f.dialogs.answers = { f.files / "src" };
    f.click_button("Add Folder");
    f.keys("enter");
    EXPECT_THAT(results(f), EndsWith("src/a.txt:\n    1  one\n    2: needle\n\n3 matches in 3 files\n"));
    EXPECT_EQ(f.tabs(), "b.txt* untitled* [Find Results]");
    f.save_picture("find_in_files");

    for (const char* expected : { "|needle saved", "|needle", "one\n|needle\n" })
    {
        f.keys("f4");
        finish_reading(*f.editor);
        EXPECT_EQ(f.marked(), expected);
    }
    f.keys("f4");
    EXPECT_EQ(f.status(), "No more results");
    f.keys("shift+f4");
    EXPECT_EQ(f.marked(), "|needle");

    // The same tab serves again, and is not searched itself.
    fill_in(f, "one", "");
    f.keys("enter");
    EXPECT_EQ(results(f),
              "Searching 3 files for \"one\"\n\nsrc/a.txt:\n    1: one\n    2  needle\n\n1 match in 1 file\n");
    f.keys("ctrl+w");
    const std::string tabs = f.tabs();
    f.keys("f4");
    EXPECT_EQ(f.tabs(), tabs);
    EXPECT_THAT(f.dialogs.shown, testing::ElementsAre("folder"));

    fill_in(f, "(", "");
    f.keys("alt+r enter");
    EXPECT_THAT(f.status(), HasSubstr("in regular expression ("));
    EXPECT_EQ(f.tabs(), tabs);
}

TEST_F(FindInFiles, SearchesTheOpenFolders)
{
    find_fixture f;
    for (const char* name : { "src/a.txt", "src/gen/b.txt", "src/c.png", "outside.txt" })
        f.files.write(name, "needle");
    f.editor->folders().add_folder(f.files / "src", false);
    drain_main_queue();
    f.open("src/a.txt", "needle");
    fill_in(f, "needle", "");
    f.keys("enter");
    EXPECT_THAT(results(f), EndsWith("src/gen/b.txt:\n    1: needle\n\n2 matches in 2 files\n"));
    fill_in(f, "needle", "-gen, -src");
    f.keys("enter");
    EXPECT_THAT(results(f), EndsWith("src/a.txt:\n    1: needle\n\n1 match in 1 file\n"));
}

TEST_F(FindInFiles, ReplacesWithoutSaving)
{
    find_fixture f;
    f.files.write("a.txt", "cat cat");
    f.files.write("b.txt", "dog");
    f.open("changed since.txt", "dog");
    f.files.write("changed since.txt", "a cat");
    const SP<text_sheet> changed = f.open("c.txt", "dog");
    f.shown.type("cat ");
    fill_in(f, "c(at)", ".", "r$1");
    f.keys("alt+r tab enter");
    ASSERT_TRUE(run_until([&] { return !f.dialogs.shown.empty(); }));
    drain_main_queue();
    EXPECT_EQ(f.dialogs.shown.back(), "question: Replace 4 matches in 3 files?");
    EXPECT_EQ(f.tabs(), "changed since.txt c.txt* [Find Results]");

    f.dialogs.answers = { "ok" };
    f.keys("ctrl+shift+f ctrl+alt+enter");
    const auto holds = [&](const char* name, const wchar_t* text) {
        const text_sheet* tab = f.editor->find_open_file(f.files / name);
        return tab && tab->get_buffer().str() == text && tab->is_dirty();
    };
    EXPECT_TRUE(run_until([&] {
        return holds("a.txt", L"rat rat") && holds("c.txt", L"rat dog") && holds("changed since.txt", L"a rat");
    }));
    EXPECT_TRUE(run_until([&] { return f.status() == "Replaced in 3 files"; }));
    EXPECT_EQ(f.editor->find_open_file(f.files / "b.txt"), nullptr);
    EXPECT_EQ(f.files.read("a.txt"), "cat cat");

    // What is in front, and who has the keys, is the user's business.
    EXPECT_EQ(f.tabs(), "changed since.txt* c.txt* [Find Results] a.txt*");
    f.shown.type("typed on");
    EXPECT_TRUE(f.editor->get_selected_sheet(true)->get_buffer().str().starts_with(L"typed on"));
}

// Replaces "cat" by "dog" as if a search had found these files.
void start_replacing(find_fixture& f, const std::vector<std::string>& names)
{
    search_outcome found{ .matches = names.size() };
    for (const std::string& name : names)
        found.files.push_back(f.files / name);
    f.dialogs.answers = { "ok" };
    f.editor->replacer().start(found, { L"cat", L"dog", 0 });
    EXPECT_TRUE(f.editor->replacer().is_running());
}

bool finishes_replacing(const find_fixture& f)
{
    return run_until([&] { return !f.editor->replacer().is_running(); });
}

TEST_F(FindInFiles, ReplacingTellsWhatItHasLeftOut)
{
    find_fixture f;
    for (const char* name : { "closed", "gone", "other", "replaced" })
        f.files.write(name, "cat");
    const SP<text_sheet> results = show_empty_results_tab(*f.editor);
    f.dialogs.meanwhile = [&] {
        std::filesystem::remove(f.files / "gone");
        f.files.write("other", "by now something else");
    };
    start_replacing(f, { "closed", "gone", "other", "replaced" });
    f.editor->close_by_index(0, 1);
    EXPECT_TRUE(finishes_replacing(f));
    EXPECT_EQ(f.tabs(), "[Find Results] other replaced*");
    EXPECT_EQ(f.status(), "Replaced in 1 of 4 files (left out: 1 file closed meanwhile, 1 file gone meanwhile, "
                          "1 file without a match; the console names them)");
    EXPECT_EQ(toUtf8(results->get_buffer().str()), "Replacing in 4 files\n" + f.status() + "\n");
}

TEST_F(FindInFiles, SavingAllWaitsForTheReplacement)
{
    find_fixture f;
    f.files.write("a", "cat");
    f.files.write("b", "cat");
    start_replacing(f, { "a", "b" });
    f.shown.run("save_all");
    EXPECT_TRUE(finishes_replacing(f));
    // The session comes first.
    EXPECT_EQ(f.files.read("a") + f.files.read("b"), "catcat");
    drain_main_queue();
    EXPECT_EQ(f.files.read("a") + f.files.read("b"), "dogdog");
}

TEST_F(FindInFiles, EscapeStopsReplacingAndNothingElse)
{
    find_fixture f;
    f.files.write("a", "cat");
    f.keys("ctrl+shift+f");
    start_replacing(f, { "a" });
    f.keys("escape");
    EXPECT_FALSE(f.editor->replacer().is_running());
    EXPECT_EQ(f.status(), "Replaced in 0 of 1 file, and then stopped");
    EXPECT_TRUE(f.has_panel());
    f.keys("escape");
    EXPECT_FALSE(f.has_panel());
}

TEST_F(FindInFiles, AnEditBeginsTheSearchOfItsFileAnew)
{
    find_fixture f;
    std::string lines;
    while (lines.size() < 2'000'000)
        lines += "a line with a cat\n";
    const SP<text_sheet> tab = f.open("many.txt", lines);
    start_replacing(f, { "many.txt" });
    f.shown.type("cat ");
    EXPECT_TRUE(finishes_replacing(f));
    EXPECT_TRUE(tab->get_buffer().str().starts_with(L"dog a line with a dog\n"));
}

TEST_F(FindInFiles, WhateverWouldEndTheReplacementAsksFirst)
{
    find_fixture f;
    f.files.write("a", "cat");
    fill_in(f, "cat", ".");
    const std::function<void()> endings[] = { [&] { f.keys("ctrl+shift+f enter"); },
                                              [&] { f.editor->close_window(); } };
    for (const auto& end : endings)
        for (const char* answer : { "cancel", "ok" })
        {
            f.dialogs.answers = { "discard" };
            f.editor->close_all();
            start_replacing(f, { "a" });
            f.dialogs.answers = { answer };
            end();
            EXPECT_EQ(f.dialogs.shown.back(),
                      "question: Replacing in 1 file is not done yet.\nDo you want to stop it?");
            EXPECT_EQ(f.editor->replacer().is_running(), answer == std::string("cancel"));
            EXPECT_TRUE(finishes_replacing(f));
        }
    EXPECT_TRUE(run_until([&] { return !f.shown.get(); }));
}

TEST_F(FindInFiles, ResultsThatComeAfterASaveAreUnsaved)
{
    find_fixture f;
    const SP<text_sheet> tab = show_empty_results_tab(*f.editor);
    append_results(*tab, L"one\n");
    f.dialogs.answers = { f.files / "list" };
    EXPECT_TRUE(tab->save(nullptr));
    EXPECT_EQ(f.tabs(), "[list]");
    append_results(*tab, L"two\n");
    EXPECT_EQ(f.tabs(), "[list*]");
}

TEST_F(FindInFiles, EndsWithItsTabOrWindowOrTheNextSearch)
{
    find_fixture f;
    std::string lines;
    while (lines.size() < 4'000'000)
        lines += "a line with a needle\n";
    f.files.write("many.txt", lines);
    f.files.write("one.txt", "pin");
    const auto start_long_search = [&] {
        fill_in(f, "needle", ".");
        f.click_button("Replace");
        const SP<sheet> tab = f.editor->get_selected_sheet(true);
        EXPECT_TRUE(run_until([&] { return tab->get_buffer().size() > 1000; }));
        return tab;
    };

    start_long_search();
    fill_in(f, "pin", ".");
    f.keys("enter");
    EXPECT_EQ(results(f), "Searching 2 files for \"pin\"\n\none.txt:\n    1: pin\n\n1 match in 1 file\n");

    const auto close_window = [&] {
        f.editor->close_window();
        EXPECT_TRUE(run_until([&] { return !f.shown.get(); }));
    };
    const std::function<void()> endings[] = { [&] { f.editor->close_file(); }, close_window };
    for (const auto& end : endings)
    {
        const SP<sheet> tab = start_long_search();
        end();
        const int64_t size = tab->get_buffer().size();
        run_for(std::chrono::milliseconds(300));
        EXPECT_EQ(tab->get_buffer().size(), size);
    }
    EXPECT_THAT(f.dialogs.shown, testing::IsEmpty());
}

TEST_F(FindInFiles, AnOutputPanelCanHoldTheResults)
{
    find_fixture f;
    f.files.write("a.c", "one\ntwo");
    const SP<TextBufferView> view = f.editor->get_output_panel("build")->get_view();
    view->options()->values["result_file_regex"] = "^(.*):(\\d+):(\\d+)";
    view->options()->notify_change();
    drain_main_queue();
    view->buffer()->setReadOnly(false);
    view->buffer()->beginAction("");
    view->buffer()->insertCharacters(0, fromUtf8(f.files / "a.c:2:3\n"));
    view->buffer()->endAction(false, false);
    f.shown.run("prev_result");
    finish_reading(*f.editor);
    EXPECT_EQ(f.marked(), "one\ntw|o");
}

} // namespace
