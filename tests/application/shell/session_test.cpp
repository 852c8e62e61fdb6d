#include "application/find/file_search.h"
#include "application/shell/auto_save_writer.h"
#include "application/shell/auto_saver.h"
#include "application/shell/session_files.h"
#include "application/window/file_replacer.h"
#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/file.h"
#include "tests/support/application_test.h"
#include "tests/support/full_disk.h"
#include "tests/support/held_disk.h"
#include "tests/support/value_literal.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

#include <filesystem>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace
{

constexpr char session_file[] = "Settings/Session.corvane_session";
constexpr char auto_save_file[] = "Settings/Auto Save Session.corvane_session";

// The entry of a window with one unsaved text.
std::string window_with(const std::string& text, const std::string& further_keys = "")
{
    return "{" + further_keys + "'buffers': [{'contents': '" + text +
           "'}], 'groups': [{'selected': 0, 'sheets': [{'type': 'text', 'buffer': 0}]}]}";
}

void type_into(TextBuffer& document, const std::wstring& text)
{
    document.beginAction("insert");
    document.insertCharacters(document.size(), text);
    document.endAction(false, false);
}

class Session : public application_test
{
protected:
    std::string saved(const char* name) const
    {
        std::string text;
        return read_file(data_path(name).c_str(), &text, INT_MAX) ? text : "(none)";
    }

    std::wstring text_of(size_t window) const
    {
        return windows().editors().at(window)->get_selected_sheet(false)->get_buffer().str();
    }

    void auto_save()
    {
        windows().auto_save_required_now();
        drain_main_queue();
    }

    // A thread writes it.
    bool auto_save_holds(const std::string& text)
    {
        return run_until([&] { return saved(auto_save_file).find(text) != std::string::npos; });
    }
};

} // namespace

TEST_F(Session, TheAutoSaveWinsAndBringsBackWindowsWithTheirIds)
{
    write_data(session_file, "{'windows': [" + window_with("stale") + "]}");
    write_data(auto_save_file, "{'last_window_id': 7, 'folder_history': ['/x'], 'windows': [" +
                                   window_with("one", "'window_id': 3.9, 'position': '50 80 700 400 0', ") + ", " +
                                   window_with("two") + "]}");
    start();

    ASSERT_EQ(windows().editors().size(), 2u);
    EXPECT_EQ(text_of(0), L"one");
    EXPECT_EQ(text_of(1), L"two");
    EXPECT_EQ(windows().editors()[0]->id(), 3);
    EXPECT_EQ(windows().editors()[1]->id(), 8);
    EXPECT_EQ(px_window_size(windows().editors()[0]->get_px_window()), (point{ 700, 400 }));

    ASSERT_TRUE(windows().can_quit());
    EXPECT_THAT(dialogs.shown, IsEmpty());
    EXPECT_THAT(saved(session_file), AllOf(HasSubstr("\"one\""), HasSubstr("\"two\""), HasSubstr("\"/x\""),
                                           HasSubstr("\"last_window_id\": 8"), Not(HasSubstr("stale"))));
    auto_save();
    EXPECT_EQ(saved(auto_save_file), "(none)");
}

TEST_F(Session, TheWindowThatWasUsedLastComesBackLastAndSoHasTheKeys)
{
    write_data(session_file, "{'windows': [" + window_with("one") + ", " + window_with("two") + "]}");
    start();
    px_acquire_input_focus(windows().editors()[0]->get_px_window());
    ASSERT_TRUE(run_until([&] { return &editor() == windows().editors()[0]; }));
    ASSERT_TRUE(windows().can_quit());
    EXPECT_LT(saved(session_file).find("\"two\""), saved(session_file).find("\"one\""));
}

TEST_F(Session, NoOtherUserCanReadIt)
{
    std::filesystem::permissions(data_path(""), std::filesystem::perms(0755));
    write_data(session_file, "{}");
    ASSERT_TRUE(init_paths(0, nullptr, product_name));
    start();
    ASSERT_TRUE(windows().can_quit());
    EXPECT_EQ(std::filesystem::status(data_path("")).permissions(), std::filesystem::perms(0700));
    EXPECT_EQ(std::filesystem::status(data_path(session_file)).permissions(), std::filesystem::perms(0600));
}

TEST_F(Session, AHugeOneInTheFormOfAnArrayIsRead)
{
    write_data(session_file, "[" + std::string(max_settings_file_size, ' ') + window_with("kept") + "]");
    start();
    EXPECT_EQ(text_of(0), L"kept");
}

TEST_F(Session, ADamagedOneIsKeptAndNamed)
{
    write_data(std::string(auto_save_file) + ".damaged", "from last week");
    write_data(auto_save_file, "{'windows': [{'buffers': [{'contents': 'precious");
    write_data(session_file, "{'windows': [" + window_with("older") + "]}");
    start();

    EXPECT_EQ(text_of(0), L"older");
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("Auto Save Session.corvane_session.damaged 2")));
    auto_save();
    EXPECT_THAT(saved("Settings/Auto Save Session.corvane_session.damaged 2"), HasSubstr("precious"));
    EXPECT_EQ(saved("Settings/Auto Save Session.corvane_session.damaged"), "from last week");
}

TEST_F(Session, WhatHasAnUnknownFormIsKeptAndNamed)
{
    write_data(auto_save_file, "{'windows': {'first': " + window_with("precious") + "}}");
    write_data(session_file,
               "{'windows': [5, {'buffers': {'first': {'contents': 'precious'}}}, " + window_with("older") + "]}");
    start();

    EXPECT_EQ(text_of(1), L"older");
    EXPECT_THAT(dialogs.shown, ElementsAre(AllOf(HasSubstr("/Auto Save Session.corvane_session.damaged"),
                                                 HasSubstr("/Session.corvane_session.damaged"))));
    for (const char* name : { auto_save_file, session_file })
        EXPECT_THAT(saved((std::string(name) + ".damaged").c_str()), HasSubstr("precious"));
    // Nor does a kill soon after the start cost the rest.
    const auto has_rest = [&] { return saved(auto_save_file).find("\"older\"") != std::string::npos; };
    EXPECT_TRUE(run_until(has_rest, std::chrono::milliseconds(auto_saver::usual_delay_ms / 2)));
}

TEST_F(Session, AFullDiskKeepsTheLastAutoSaveAndAsksBeforeAQuit)
{
    start();
    run("insert {'characters': 'first'}");
    auto_save();
    ASSERT_TRUE(auto_save_holds("\"first\""));
    const std::string last_good = saved(auto_save_file);

    run("insert {'characters': ' second'}");
    {
        const full_disk full(100);
        auto_save();
        dialogs.answers = { "cancel" };
        EXPECT_FALSE(windows().can_quit());
        // The auto save that follows is to fail too, and a thread writes it.
        const auto failures = [&] {
            return std::ranges::count_if(log.lines(), [](const std::string& line) {
                return line.find("Unable to write session file") != std::string::npos;
            });
        };
        const auto before = failures();
        EXPECT_TRUE(run_until([&] { return failures() > before; }));
    }
    EXPECT_THAT(dialogs.shown, ElementsAre(AllOf(StartsWith("error: "), HasSubstr("Session.corvane_session")),
                                           StartsWith("unsaved: ")));
    EXPECT_EQ(saved(auto_save_file), last_good);

    EXPECT_TRUE(windows().can_quit());
    EXPECT_THAT(saved(session_file), HasSubstr("first second"));
}

TEST_F(Session, WhatHasBeenSavedDoesNotComeBackAfterAKill)
{
    arguments.files = { home.write("a.txt", "") };
    start();
    run("insert {'characters': 'typed'}");
    auto_save();
    EXPECT_TRUE(auto_save_holds("\"contents\": \"typed\""));
    run("save");
    const auto is_gone = [&] { return saved(auto_save_file).find("contents") == std::string::npos; };
    EXPECT_TRUE(run_until(is_gone, std::chrono::milliseconds(auto_saver::usual_delay_ms / 2)));
}

TEST_F(Session, AKillCostsNoSavedTextWhoseFileSomebodyWaitedFor)
{
    arguments.files = { home.write("piped", "precious") };
    start();
    as_text_sheet(editor().get_selected_sheet(true))->add_on_close([] {});
    auto_save();
    EXPECT_TRUE(auto_save_holds("\"precious\""));
    const value session = parsed(saved(auto_save_file));
    const auto restored = [&] {
        edit_window& next = *edit_window::of(windows().new_window(0, ""));
        next.read_session(session.as_map().at("windows").as_vector().front().as_map());
        finish_reading(next);
        return SP<edit_window>(&next);
    };
    const auto comes_back_as = [&](const std::string& tab, const std::wstring& text) {
        const SP<edit_window> next = restored();
        return run_until(
            [&] { return describe_tabs(*next) == tab && next->get_selected_sheet(true)->get_buffer().str() == text; });
    };
    EXPECT_TRUE(comes_back_as("[piped]", L"precious"));
    home.write("piped", "by another program");
    EXPECT_TRUE(comes_back_as("[piped]", L"by another program"));
    std::filesystem::remove(home / "piped");
    EXPECT_TRUE(comes_back_as("[piped*]", L"precious"));
    EXPECT_THAT(dialogs.shown, IsEmpty());
}

TEST_F(Session, ATextThatIsTooLongForItIsAskedAbout)
{
    arguments.files = { home.write("small.txt", ""), home.write("large.txt", std::string(4'194'304, '\n')) };
    start();
    for (const char* index : { "0", "1" })
    {
        run(std::string("select_by_index {'index': ") + index + "}");
        run("insert {'characters': 'typed'}");
    }

    // A system that is shutting down kills the editor when nobody answers.
    // Writing it takes seconds, and once is enough.
    dialogs.meanwhile = [&] {
        EXPECT_TRUE(auto_save_holds("\"typed\\n"));
        EXPECT_EQ(saved(session_file), "(none)");
    };
    dialogs.answers = { "cancel", "save" };
    EXPECT_FALSE(windows().can_quit());
    EXPECT_TRUE(windows().can_quit());
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("large.txt"), HasSubstr("large.txt")));
    EXPECT_THAT(home.read("large.txt").substr(0, 6), "typed\n");
    EXPECT_EQ(saved(auto_save_file), "(none)");
    EXPECT_THAT(saved(session_file), Not(HasSubstr("\"typed\\n")));
    EXPECT_THAT(saved(session_file), HasSubstr("\"typed\""));
}

TEST_F(Session, WithoutHotExitTheTextsStaySavedUntilTheLastAnswer)
{
    prefer("{'hot_exit': false}");
    arguments.files = { home.write("a.txt", "") };
    start();
    run("insert {'characters': 'unsaved'}");

    dialogs.meanwhile = [&] {
        EXPECT_THAT(saved(auto_save_file), HasSubstr("\"unsaved\""));
        EXPECT_FALSE(windows().can_quit());
    };
    dialogs.answers = { "cancel", "discard" };
    EXPECT_FALSE(windows().can_quit());
    EXPECT_TRUE(windows().can_quit());

    EXPECT_EQ(dialogs.shown.size(), 2u);
    EXPECT_EQ(saved(auto_save_file), "(none)");
    EXPECT_THAT(saved(session_file), AllOf(HasSubstr("a.txt"), Not(HasSubstr("unsaved"))));
}

TEST_F(Session, AQuitAsksWhetherToStopReplacingInFiles)
{
    start();
    dialogs.answers = { "ok", "cancel", "ok" };
    editor().replacer().start({ .matches = 1, .files = { home.write("a.txt", "cat") } }, { L"cat", L"dog", 0 });
    EXPECT_FALSE(windows().can_quit());
    EXPECT_TRUE(editor().replacer().is_running());
    EXPECT_TRUE(windows().can_quit());
    EXPECT_FALSE(editor().replacer().is_running());
    EXPECT_EQ(dialogs.shown.size(), 3u);
}

TEST_F(Session, TheQuestionsOfAQuitKeepNoTextFromBeingSaved)
{
    start();
    run("insert {'characters': 'typed'}");
    TextBuffer& document = editor().get_selected_sheet(true)->get_buffer();
    std::optional<full_disk> full(100);
    dialogs.meanwhile = [&] {
        if (!dialogs.shown.back().starts_with("unsaved: "))
            return;
        full.reset();
        type_into(document, L" meanwhile");
        auto_save();
        EXPECT_TRUE(auto_save_holds("\"typed meanwhile\""));

        // As when the desktop's session ends.
        type_into(document, L", and at last");
        EXPECT_FALSE(windows().can_quit());
        EXPECT_THAT(saved(auto_save_file), HasSubstr("\"typed meanwhile, and at last\""));
    };
    EXPECT_FALSE(windows().can_quit());
    EXPECT_EQ(dialogs.shown.size(), 2u);
}

TEST_F(Session, WithoutRememberedFilesOnlyTheLastWindowsLookIsKept)
{
    prefer("{'hot_exit': false, 'remember_open_files': false}");
    arguments.files = { home.write("a.txt", "") };
    start();
    run("new_window");
    ASSERT_TRUE(windows().can_quit());

    const value_array* entries = nullptr;
    value session;
    ASSERT_TRUE(parse_value(saved(session_file), &session) && get_child(session, "windows", &entries));
    EXPECT_EQ(entries->size(), 1u);
    EXPECT_THAT(saved(session_file), AllOf(Not(HasSubstr("a.txt")), Not(HasSubstr("workspace_name"))));
}

TEST_F(Session, AWindowAsksWhenItClosesButTheLastOneStaysInTheSession)
{
    start();
    run("insert {'characters': 'first window'}");
    run("new_window");
    run("insert {'characters': 'second window'}");

    dialogs.answers = { "discard" };
    run("close_window");
    ASSERT_EQ(windows().editors().size(), 1u);
    EXPECT_EQ(saved(session_file), "(none)");

    run("close_window");
    EXPECT_EQ(dialogs.shown.size(), 1u);
    EXPECT_THAT(saved(session_file), AllOf(HasSubstr("first window"), Not(HasSubstr("second window"))));
}

TEST_F(Session, TheLastWindowLeavesItsTextsInItEvenWhenItIsDestroyedUnasked)
{
    start();
    run("insert {'characters': 'typed'}");
    px_destroy_window(editor().get_px_window());
    EXPECT_THAT(saved(session_file), HasSubstr("\"typed\""));
}

TEST_F(Session, AllTextsAreSavedWhenTheDisplayGoesAway)
{
    arguments.files = { home.write("small.txt", ""), home.write("large.txt", std::string(4'194'304, '\n')) };
    start();
    run("insert {'characters': 'long text'}");
    auto_save();
    run("select_by_index {'index': 0}");
    run("insert {'characters': 'typed last'}");
    windows().display_lost();
    EXPECT_THAT(saved(auto_save_file), AllOf(HasSubstr("\"long text\\n"), HasSubstr("\"typed last\"")));
}

TEST_F(Session, ALongTextStaysAsItWasLastSavedUntilItsFileHasIt)
{
    std::string text = "restored";
    for (int line = 0; line < 4'194'304; line++)
        text += "\\n";
    write_data(auto_save_file, "{'windows': [" + window_with(text) + "]}");
    start();
    const auto everyday_save_has = [&](const std::string& latest, const std::string& text) {
        run("new_file");
        run("insert {'characters': '" + latest + "'}");
        auto_save();
        EXPECT_TRUE(auto_save_holds('"' + latest + '"'));
        return saved(auto_save_file).find("\"contents\": \"" + text) != std::string::npos;
    };
    EXPECT_TRUE(everyday_save_has("one", "restored"));
    EXPECT_TRUE(everyday_save_has("two", "restored"));

    run("select_by_index {'index': 0}");
    run("insert {'characters': 'typed'}");
    EXPECT_FALSE(windows().can_quit());
    EXPECT_TRUE(everyday_save_has("three", "typed"));

    run("select_by_index {'index': 0}");
    run("select_all");
    run("insert {'characters': 'short'}");
    EXPECT_TRUE(everyday_save_has("four", "short"));
    run("select_by_index {'index': 0}");
    run("undo");
    EXPECT_TRUE(everyday_save_has("five", "short"));

    run("select_by_index {'index': 0}");
    dialogs.answers = { home / "large.txt" };
    run("save");
    run("insert {'characters': 'later'}");
    EXPECT_FALSE(everyday_save_has("six", "short"));
}

TEST_F(Session, ATextStaysInTheAutoSavesAsItWasLastTakenUnderItsPresentName)
{
    start();
    const SP<TextBuffer> document = make_sp<TextBuffer>(L"long");
    const std::string named = "'changed_since': " + std::to_string(document->lastSave());
    const auto window = [&](const std::string& keys) { return "{'buffers': [{" + named + ", " + keys + "}]}"; };
    const auto session = [](const std::string& windows) { return parsed("{'windows': [" + windows + "]}"); };
    auto_save_writer writer([](const std::string& reason) { ADD_FAILURE() << reason; });
    const auto written = [&](const std::string& windows) {
        writer.write(session(windows));
        writer.finish();
        return parsed(saved(auto_save_file));
    };
    ASSERT_TRUE(writer.take_texts({ document.get() }, 1));
    type_into(*document, L"er");

    const std::string other = "{'buffers': [{'changed_since': -1, 'file': 'other'}]}";
    const std::string kept = window("'file': 'new', 'contents': 'long'");
    EXPECT_EQ(written(window("'file': 'old'")), session(window("'file': 'old', 'contents': 'long'")));
    EXPECT_EQ(written(window("'file': 'new'") + ", " + window("'file': 'new'") + ", " + other),
              session(kept + ", " + kept + ", " + other));

    ASSERT_TRUE(writer.take_texts({ document.get() }, 1));
    EXPECT_EQ(written(window("'file': 'new'")), session(window("'file': 'new', 'contents': 'longer'")));
    // It has been saved or closed meanwhile.
    EXPECT_EQ(written(other), session(other));
    EXPECT_EQ(written(window("'file': 'new'")), session(window("'file': 'new'")));
}

TEST_F(Session, WhoeverTypesOnKeepsNoOtherTextFromTheAutoSave)
{
    start();
    const SP<TextBuffer> typed_in = make_sp<TextBuffer>(L"a"), other = make_sp<TextBuffer>(L"b");
    auto_save_writer writer([](const std::string&) {});
    int turns = 1;
    for (; turns < 10 && !writer.take_texts({ typed_in.get(), other.get() }, 1); turns++)
        type_into(*typed_in, L"x");
    EXPECT_EQ(turns, 3);
    EXPECT_TRUE(writer.take_texts({ typed_in.get(), other.get() }, 1));
}

TEST_F(Session, AQuitThatFailsLeavesTheAutoSavesOn)
{
    prefer("{'hot_exit': false}");
    arguments.files = { home.write("a.txt", "") };
    start();
    run("insert {'characters': 'one'}");
    dialogs.meanwhile = [] { throw std::bad_alloc(); };
    EXPECT_FALSE(windows().can_quit());

    dialogs.meanwhile = {};
    run("insert {'characters': ' two'}");
    auto_save();
    EXPECT_TRUE(auto_save_holds("\"one two\""));
}

TEST_F(Session, ASlowDiskHoldsNobodyUpAndGetsTheNewestText)
{
    start();
    {
        const held_disk disk;
        for (const char* words : { "one ", "two ", "three " })
        {
            run(std::string("insert {'characters': '") + words + "'}");
            auto_save();
            ASSERT_TRUE(run_until([&] { return disk.waiting() == 1; }));
        }
        EXPECT_FALSE(disk.has_held_up_its_owner());
    }
    EXPECT_TRUE(auto_save_holds("\"one two three \""));

    // Nor does a quit forget what waits.
    run("insert {'characters': 'four'}");
    ASSERT_TRUE(windows().can_quit());
    EXPECT_THAT(saved(session_file), HasSubstr("\"one two three four\""));
    EXPECT_EQ(saved(auto_save_file), "(none)");
}

TEST_F(Session, AHotQuitKeepsTextsWhateverThePreferencesSay)
{
    prefer("{'hot_exit': false, 'remember_open_files': false}");
    start();
    run("insert {'characters': 'typed'}");
    run("hot_exit");
    EXPECT_THAT(dialogs.shown, IsEmpty());
    EXPECT_THAT(saved(session_file), HasSubstr("\"typed\""));
}

TEST_F(Session, WithoutOneTheFirstWindowHasRoomForItsPanels)
{
    start();
    EXPECT_EQ(px_window_size(editor().get_px_window()), (point{ 1280, 860 }));
}

TEST_F(Session, NewWindowsTakeASaneSizeFromIt)
{
    write_data(session_file, "{'settings': {'new_window_width': 800.9, 'new_window_height': 12}}");
    start();
    EXPECT_EQ(px_window_size(editor().get_px_window()), (point{ 800, 480 }));
}
