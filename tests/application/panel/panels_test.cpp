#include "application/panel/console_panel.h"
#include "application/panel/input_panel.h"
#include "application/panel/log_funnel.h"
#include "application/panel/output_panel.h"
#include "application/panel/status_bar.h"
#include "application/window/panel_host.h"
#include "px/main_queue.h"
#include "tests/support/editor_fixture.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/editing/scoped_action.h"

#include <thread>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace
{

console_panel& console_of(const edit_window& editor)
{
    return dynamic_cast<console_panel&>(*editor.lookup_panel("console"));
}

std::string log_in(const edit_window& editor)
{
    drain_main_queue();
    return toUtf8(console_of(editor).get_output_view()->buffer()->str());
}

bool shows_its_end(const TextBufferView& view)
{
    return view.translation().y > 0 && view.translation().y == std::floor(view.maximumTranslation().y);
}

using Panels = desktop_test;

TEST_F(Panels, StatusBarFollowsTheSheetAndShowsMessagesForAWhile)
{
    editor_fixture f({ "C++" });
    status_bar& bar = f.editor->get_status_bar();
    f.prefer("{'translate_tabs_to_spaces': false, 'tab_size': 4}");
    f.open("a.txt");
    EXPECT_THAT(bar.get_texts(), ElementsAre("Line 1, Column 1", "Tab Size: 4", "Plain Text"));

    const SP<TextBufferView> view = f.open("a.cpp")->get_view();
    f.shown.type("int");
    f.prefer("{'translate_tabs_to_spaces': true, 'tab_size': 2}");
    EXPECT_THAT(bar.get_texts(), ElementsAre("Line 1, Column 4", "Spaces: 2", "C++"));
    view->statusEntries = { { L"z", L"last" }, { L"a", L"first" } };
    view->notifyStatusChanged();
    EXPECT_EQ(bar.get_texts()[0], "Line 1, Column 4, first, last");

    NotificationManager::instance()->statusMessage("News");
    EXPECT_EQ(bar.get_texts()[0], "News");
    NotificationManager::instance()->statusMessage(std::string(10'000'000, 'a'));
    EXPECT_LT(bar.get_texts()[0].size(), 10'000u) << "it would be measured for seconds";
    f.editor->sheets().remove_all_sheets();
    EXPECT_TRUE(run_until([&] { return bar.get_texts() == std::vector<std::string>(3); }));
}

TEST_F(Panels, InputPanelEndsEachQuestionWithOneAnswer)
{
    editor_fixture f;
    auto& panel = dynamic_cast<input_panel&>(*f.editor->lookup_panel("input"));
    std::vector<std::string> heard;
    const auto ask = [&](const std::wstring& text) {
        const SP<TextBufferView> view = panel.setup(
            L"Name:", text, [&](const std::wstring& s) { heard.push_back("done " + toUtf8(s)); },
            [&](const std::wstring& s) { heard.push_back(toUtf8(s)); }, [&] { heard.push_back("cancelled"); });
        f.editor->show_panel(&panel, {});
        return view;
    };

    const SP<TextBufferView> view = ask(L"a");
    view->options()->values["of_the_first_question"] = true;
    f.shown.type("b");
    {
        const ScopedAction editing("", view->buffer());
        EXPECT_FALSE(ask(L"refused"));
    }
    f.shown.key("enter");
    drain_main_queue();
    EXPECT_EQ(f.editor->panels().current_panel(), nullptr);

    EXPECT_FALSE(ask(L"c")->options()->has("of_the_first_question"));
    f.shown.key("escape");
    drain_main_queue();
    EXPECT_THAT(heard, ElementsAre("a", "ab", "done ab", "c", "cancelled"));
}

TEST_F(Panels, OutputPanelTakesNoTypingAndStartsAfresh)
{
    editor_fixture f;
    const SP<text_sheet> document = f.open("a.txt");
    output_panel& panel = *f.editor->get_output_panel("build");
    f.editor->show_panel(&panel, {});
    f.editor->update_layout();
    EXPECT_TRUE(document->get_view_control()->has_input_focus());

    const SP<TextBufferView> view = panel.get_view();
    EXPECT_TRUE(view->buffer()->isReadOnly());
    view->buffer()->setReadOnly(false);
    {
        const ScopedAction printing("", view->buffer());
        view->buffer()->insertCharacters(0, std::wstring(100, L'\n'));
    }
    f.shown.run("show_panel {'panel': 'output.build', 'focus': true}");
    EXPECT_TRUE(view->control->has_input_focus());
    view->selection()->auxSelection("match").regions.add({ 1, 2 });
    view->setTranslationY(200, false);
    panel.reset();
    f.editor->update_layout();
    EXPECT_EQ(view->buffer()->size(), 0);
    EXPECT_EQ(view->translation(), point());
    EXPECT_FALSE(view->selection()->findAuxSelection("match"));
}

TEST_F(Panels, OnlyTheFirstConsoleHasTheStartAndAllHaveWhatFollows)
{
    start_recording_log_history();
    log_helper() << "at the start";
    drain_main_queue();
    editor_fixture f;
    const edit_window& second = *f.add_window().editor;
    drain_main_queue();

    log_partial_message("one ");
    std::thread([] { log_helper() << "line \xFF"; }).join();
    EXPECT_THAT(log_in(*f.editor), testing::AllOf(HasSubstr("at the start\n"), EndsWith("one line \uFFFD\n")));
    EXPECT_THAT(log_in(second), testing::AllOf(Not(HasSubstr("at the start")), EndsWith("one line \uFFFD\n")));
}

TEST_F(Panels, ALongLogLeavesTurnsToOtherWork)
{
    struct : log_listener
    {
        void on_message_logged(log_header, const char*) override
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            ++lines;
        }
        int lines = 0;
    } slow;
    const editor_fixture f;
    drain_main_queue();
    add_funnel_listener(&slow);

    constexpr int all = 200;
    for (int line = 0; line < all; ++line)
        log_helper() << line;
    int lines_before_work = all;
    px_set_timeout([&] { lines_before_work = slow.lines; }, 0);
    drain_main_queue();
    remove_funnel_listener(&slow);
    EXPECT_LT(lines_before_work, all);
    EXPECT_EQ(slow.lines, all);
}

TEST_F(Panels, ConsoleKeepsTheLastLinesAndShowsTheNewest)
{
    editor_fixture f;
    const TextBufferView& view = *console_of(*f.editor).get_output_view();
    std::string lines = "0";
    for (int line = 1; line <= 3000; ++line)
        lines += '\n' + std::to_string(line);
    log_helper() << lines;
    EXPECT_EQ(log_in(*f.editor), lines.substr(2) + '\n');
    EXPECT_FALSE(view.buffer()->canUndo());

    f.editor->show_panel("console", {});
    f.editor->update_layout();
    EXPECT_TRUE(shows_its_end(view));
    log_helper() << std::string(1000, 'w');
    drain_main_queue();
    EXPECT_TRUE(shows_its_end(view));
}

TEST_F(Panels, ConsoleEchoesEveryLineAndRunsThoseThatAreNotEmpty)
{
    editor_fixture f;
    const SP<TextBufferView> document = f.open("a.txt")->get_view();
    std::vector<std::pair<std::string, TextBufferView*>> ran;
    console_of(*f.editor).run_line = [&](const std::string& line, const SP<TextBufferView>& view) {
        ran.emplace_back(line, view.get());
    };
    f.editor->show_panel("console", {});
    f.shown.type("1 + 1");
    f.shown.key("enter");
    f.shown.key("enter");
    f.editor->sheets().remove_all_sheets();
    f.shown.key("up");
    f.shown.key("enter");
    EXPECT_THAT(log_in(*f.editor), EndsWith(">>> 1 + 1\n>>> \n>>> 1 + 1\n"));
    EXPECT_THAT(ran, ElementsAre(testing::Pair("1 + 1", document.get()), testing::Pair("1 + 1", nullptr)));
}

} // namespace
