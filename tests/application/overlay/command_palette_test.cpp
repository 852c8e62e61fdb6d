#include "application/overlay/palette_entries.h"
#include "application/window/window_builds.h"
#include "application/window/window_project.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/control/function_command.h"
#include "ui/table/filter_label_control.h"
#include "ui/table/table_row.h"
#include "zuradev/ui/text/snippet/snippet_file.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

class CommandPalette : public desktop_test
{};

// Is the application's while it lives.
struct installed_loader : command_loader
{
    explicit installed_loader(package_fixture& on) : command_loader(on.packages(), on.file_system())
    {
        g_command_loader = this;
        drain_main_queue();
    }

    ~installed_loader() { g_command_loader = nullptr; }
};

std::vector<std::string> described(const std::vector<command_t>& commands)
{
    std::vector<std::string> texts;
    for (const command_t& entry : commands)
        texts.push_back(entry.caption + " = " + entry.command);
    return texts;
}

TEST_F(CommandPalette, OffersWhatAppliesToTheDocument)
{
    overlay_fixture f({ "C++" });
    f.services.write("Default/Default.corvane-commands", R"([
        { "caption": "Zeta", "command": "select_all" },
        { "caption": "alpha", "command": "of_the_application" },
        { "caption": "Unknown", "command": "no_such_command" },
        { "caption": "Disabled", "command": "disabled" },
        { "caption": "Hidden", "command": "select_all", "args": { "platform": "Other" } },
        { "caption": "In C", "command": "select_all", "context": [{ "key": "selector", "operand": "source.c" }] },
        { "caption": "In Python", "command": "select_all", "context": [{ "key": "selector", "operand": "source.python" }] }
    ])");
    add_command(&f.application_commands, "of_the_application", [](const value&) {});
    add_command(
        &f.application_commands, "disabled", [](const value&) {}, [](const value&) { return false; });
    SnippetManager::instance()->attachSnippets({
        { L"Packages/User/c",
          makeSnippet({ L"Loop", L"for", L"Packages/User/c", L"", L"source.c - comment - string" }) },
        { L"Packages/User/p", makeSnippet({ L"Snake", L"def", L"Packages/User/p", L"", L"source.python" }) },
    });
    const installed_loader loader(f.services);
    f.open("a.c", "// c\n\"d\"");
    f.shown.run("move_to {'to': 'eof'}");
    f.shown.run("move_to {'to': 'hardbol'}");

    const auto expected =
        ElementsAre("[alpha]", "Build: Build", "Build: Run", "In C", "Snippet: Loop", "Syntax: Build Output",
                    "Syntax: C", "Syntax: C++", testing::StartsWith("Syntax: Plain"), "Zeta");
    f.shown.key("ctrl+shift+p");
    EXPECT_THAT(f.rows(), expected);
    f.shown.key("ctrl+shift+p");
    EXPECT_THAT(f.rows(), expected);

    // It is the document's palette also while a panel has the keys.
    f.shown.key("escape");
    f.shown.run("show_panel {'panel': 'console'}");
    f.shown.key("ctrl+shift+p");
    EXPECT_THAT(f.rows(), expected);

    f.shown.type("loop");
    f.shown.key("enter");
    drain_main_queue();
    EXPECT_EQ(f.marked(), "// c\nfor|\"d\"");
}

TEST_F(CommandPalette, ShowsTheKeyAndRunsTheCommandOnTheDocument)
{
    overlay_fixture f;
    f.services.write("User/Mine.corvane-commands", R"([{ "caption": "Grab everything", "command": "select_all" }])");
    const installed_loader loader(f.services);
    f.open("a.txt", "text");

    f.shown.run("show_overlay {'overlay': 'command_palette', 'text': 'sel'}");
    f.shown.picture().save("command_palette");
    f.shown.run("show_overlay {'overlay': 'command_palette', 'text': 'grab every'}");
    f.editor->update_layout();
    std::vector<std::string> labels;
    for (const SP<control>& label : find_control<table_row>(f.overlay())->first_child()->children())
        labels.push_back(static_cast<filter_label_control*>(label.get())->text.str());
    EXPECT_THAT(labels, ElementsAre("Grab everything", "Ctrl+A"));

    f.shown.key("enter");
    drain_main_queue();
    EXPECT_EQ(f.marked(), "«text»");
    EXPECT_TRUE(f.text_has_focus());
}

TEST_F(CommandPalette, OffersAProjectsBuildsBehindTheEditorsCommands)
{
    overlay_fixture f({ "C++" });
    f.services.write("User/Mine.corvane-commands", R"([{ "caption": "View: Toggle Word Wrap", "command": "select_all" },
        { "caption": "Reopen with Encoding: Central European", "command": "select_all" },
        { "caption": "View: Toggle Status Bar", "command": "select_all" },
        { "caption": "View: Toggle Build Run", "command": "select_all" }])");
    const installed_loader loader(f.services);
    const auto first_for = [&](const std::string& text) {
        f.shown.run("show_overlay {'overlay': 'command_palette', 'text': '" + text + "'}");
        const std::string row = f.rows().front();
        f.shown.key("escape");
        return row;
    };
    f.open("a.c", "");
    EXPECT_EQ(first_for("buildrun"), "[Build: Run]");

    const std::string project = f.files.write("p.corvane-project", R"({"build_systems": [{"name": "Own",
        "variants": [{"name": "run"}, {"name": "Word Wrap"}, {"name": "wordwrap"}, {"name": "StatusBar"},
        {"name": "Clean"}, {"name": "Test"}]}]})");
    f.editor->project().switch_workspace(project);
    f.editor->builds().set_build_system("Own");
    EXPECT_EQ(first_for("build run"), "[View: Toggle Build Run]");
    EXPECT_EQ(first_for("word wrap"), "[View: Toggle Word Wrap]");
    EXPECT_EQ(first_for("status bar"), "[View: Toggle Status Bar]");
    // And not some letters here and there.
    EXPECT_EQ(first_for("clean"), "[Build: Clean]");
    EXPECT_EQ(first_for("test"), "[Build: Test]");
}

TEST(CommandLoader, FollowsTheFilesAndLeavesOutWhatIsBroken)
{
    package_fixture packages;
    packages.write("A/a.corvane-commands", R"([
        { "caption": "One", "command": "one", "args": { "n": 1 } },
        { "command": "without_caption" }, { "caption": "Without command" }, 5,
        { "caption": "Bad context", "command": "x", "context": [{}] }
    ])");
    packages.write("B/broken.corvane-commands", "[\n{ oops");
    const installed_loader loader(packages);
    EXPECT_THAT(described(loader.commands()), ElementsAre(R"(One = one {"n": 1})"));
    EXPECT_THAT(packages.shown_errors(), ElementsAre(HasSubstr("broken.corvane-commands:2")));

    packages.write("B/broken.corvane-commands", R"([{ "caption": "Two", "command": "two" }])");
    packages.remove("A");
    EXPECT_THAT(described(loader.commands()), ElementsAre("Two = two"));

    // Its reads outlive this one.
    command_loader(packages.packages(), packages.file_system());
    drain_main_queue();
}

TEST(BuildPaletteEntries, NameEveryVariant)
{
    value build = parsed("{'variants': [{'name': 'Run'}, {'cmd': []}, {'name': ''}]}");
    build.as_map()["variants"].as_vector()[2].as_map()["name"] = R"(a "b" \)";
    std::vector<command_t> entries;
    add_build_palette_entries(value(), false, &entries);
    add_build_palette_entries(build, false, &entries);
    EXPECT_THAT(described(entries), ElementsAre("Build: Build = build", R"(Build: Run = build {"variant": "Run"})",
                                                R"(Build: a "b" \ = build {"variant": "a \"b\" \\"})",
                                                R"(Build: Cancel = exec {"kill": true})"));
}

} // namespace
