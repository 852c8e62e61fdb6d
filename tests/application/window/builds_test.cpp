#include "application/window/window_builds.h"
#include "application/window/window_project.h"
#include "tests/support/desktop.h"
#include "tests/support/editor_fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/value_literal.h"
#include "ui/model/command.h"

#include <gmock/gmock.h>

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

class Builds : public desktop_test
{};

struct recording_command final : command
{
    explicit recording_command(value_array* calls) : calls(calls) {}
    const char* name() const override { return "record"; }
    void run(const value& args) override { calls->push_back(args); }

    value_array* calls;
};

TEST_F(Builds, SaveFirstAndTellWhatIsWrong)
{
    editor_fixture f;
    const log_capture log;
    f.open("a.txt");
    f.shown.type("a");
    f.shown.key("ctrl+b");
    EXPECT_EQ(f.files.read("a.txt"), "a");

    f.editor->find_command("toggle_save_all_on_build")->run({});
    f.shown.type("b");
    f.services.write("User/broken.corvane-build", "{\n!");
    f.services.write("User/aimless.corvane-build", R"({"target": "nobody"})");
    for (const std::string name : { "broken", "missing", "aimless" })
    {
        f.editor->builds().set_build_system("Packages/User/" + name + ".corvane-build");
        f.shown.key("ctrl+b");
    }
    EXPECT_EQ(f.files.read("a.txt"), "a");
    // Those that come together share a message.
    EXPECT_THAT(testing::PrintToString(f.services.shown_errors()),
                testing::AllOf(HasSubstr("No Build System"), HasSubstr("User/broken.corvane-build:2:1"),
                               HasSubstr("parse build system: No data")));
    EXPECT_THAT(log.text(), HasSubstr("Unable to find target command: nobody"));
}

TEST_F(Builds, OfAProjectAreListedChosenAndRemembered)
{
    editor_fixture f;
    value_array calls;
    f.application_commands.push_back(std::make_unique<recording_command>(&calls));
    edit_window& w = *f.add_window(f.files.write("p.corvane-project", R"({"build_systems": [{}, {
        "name": "Own", "target": "record", "cmd": ["$project_name"], "variants": [{"name": "Run", "fast": true}]}]})"))
                          .editor;
    command *const build = w.find_command("build"), *const choose = w.find_command("set_build_system");
    const value run = parsed("{'variant': 'Run'}"), own = parsed("{'index': 1}"), automatic = parsed("{'file': ''}");
    EXPECT_FALSE(build->is_visible(run));
    EXPECT_TRUE(choose->is_checked(automatic) && !choose->is_checked(own));
    for (const int index : { -1, 0, 1, 2 })
        EXPECT_EQ(choose->is_visible(value_map{ { "index", index } }), index == 1) << index;
    string_buffer buffer;
    EXPECT_STREQ(choose->description(own, &buffer), "Own");

    choose->run(own);
    EXPECT_TRUE(choose->is_checked(own) && !choose->is_checked(automatic));
    EXPECT_TRUE(build->is_visible(run));
    build->run(run);
    EXPECT_EQ(value(calls), parsed("[{'cmd': ['p.corvane-project'], 'fast': true}]"));

    std::vector<command_t> entries;
    w.builds().extract_command_palette_entries(&entries);
    EXPECT_EQ(entries.size(), 3u);

    w.builds().save_all_on_build = false;
    value_map session;
    w.write_session(&session, edit_window::window_only);
    f.editor->read_session(session);
    EXPECT_EQ(f.editor->builds().chosen_build_system(), "Own");
    EXPECT_FALSE(f.editor->builds().save_all_on_build);
}

TEST_F(Builds, ThatAProjectHasChosenEndWithIt)
{
    editor_fixture f;
    f.files.write("p.corvane-project", "{}");
    for (const std::string choice : { "Own", "/p/x.corvane-build", "Packages/User/x.corvane-build" })
    {
        f.editor->project().switch_workspace(f.files / "p.corvane-project");
        f.editor->builds().set_build_system(choice);

        const auto for_new_windows = make_sp<settings>();
        f.editor->update_session_settings(for_new_windows);
        EXPECT_FALSE(for_new_windows->find("new_window_settings")->as_map().contains("build_system"));
        f.editor->project().close_workspace();
        EXPECT_EQ(f.editor->builds().chosen_build_system(), "");
    }
}

} // namespace
