#include "application/window/window_builds.h"
#include "base/app_paths.h"
#include "tests/application/project/project_fixture.h"
#include "tests/support/full_disk.h"
#include "ui/model/command.h"
#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

#include <filesystem>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

class Project : public desktop_test
{};

// Projects go by their names without the extension, and in their texts ' stands for ".
class projects : public project_fixture
{
public:
    projects()
    {
        setenv("HOME", home.path().c_str(), 1);
        EXPECT_TRUE(init_paths(0, nullptr, "projects"));
    }

    std::string path(const std::string& name) const { return files / (name + ".corvane-project"); }
    std::string text(const std::string& name) const { return files.read(name + ".corvane-project"); }

    std::string write(const std::string& name, std::string contents) const
    {
        std::ranges::replace(contents, '\'', '"');
        return files.write(name + ".corvane-project", contents);
    }

    void switch_to(const std::string& name)
    {
        editor->project().switch_workspace(path(name));
        settle();
    }

    void type_in_new_file(const std::string& typed)
    {
        editor->new_file("");
        shown.type(typed);
    }

    // Replaces the text of the sheet on display.
    void save(const std::string& contents)
    {
        shown.run("select_all");
        shown.type(contents);
        shown.run("save");
        settle();
    }

    const temp_dir home; // where the editor knows its own workspaces from
};

} // namespace

TEST_F(Project, IsSavedClosedAndComesBackWithItsUnsavedTexts)
{
    projects f;
    f.add_folder("w/src");
    f.add_folder("outside");
    f.open("w/src/a.txt", "old");
    f.shown.type("new ");
    f.shown.run("set_layout {'cols': [0, 0.5, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    f.editor->focus_group(1);
    f.type_in_new_file("idea");

    f.dialogs.answers = { f.path("w/one") };
    f.shown.run("save_project_as");
    EXPECT_EQ(f.status(), "Saved project " + f.path("w/one"));
    EXPECT_EQ(parsed(f.text("w/one")),
              parsed("{'folders': [{'path': 'src'}, {'path': '" + f.files / "outside" + "'}]}"));
    EXPECT_THAT(window_title(*f.editor), HasSubstr("one"));
    f.editor->builds().set_build_system("mine");

    f.shown.run("close_project");
    f.settle();
    EXPECT_EQ(f.tabs(), "[(untitled)]");
    EXPECT_TRUE(f.editor->is_empty());

    // It may have been moved meanwhile.
    std::filesystem::rename(f.files / "w", f.files / "moved");
    f.switch_to("moved/one");
    EXPECT_EQ(f.status(), "Switched to project: " + f.path("moved/one"));
    EXPECT_EQ(f.tabs(), "[a.txt*] | [untitled*]");
    EXPECT_EQ(f.editor->get_sheets()[0]->get_file_path(), f.files / "moved/src/a.txt");
    EXPECT_EQ(f.editor->get_sheets()[0]->get_buffer().str(), L"new old");
    EXPECT_EQ(f.editor->get_sheets()[1]->get_buffer().str(), L"idea");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS src outside");
    EXPECT_EQ(f.editor->builds().chosen_build_system(), "mine");
    EXPECT_THAT(f.dialogs.shown, ElementsAre("save as: "));
}

TEST_F(Project, WritesItsFoldersAndKeepsTheRestOfItsFile)
{
    projects f;
    const std::string original = "{ // mine\n'project': [{'path': 'a'}], 'settings': {'tab_size': 3}}";
    f.write("one", original);
    f.switch_to("one");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS a");
    EXPECT_EQ(f.text("one").size(), original.size());

    // Another program has edited it since.
    f.write("one", "{ // mine\n'project': [{'path': 'a'}], 'settings': {'tab_size': 5}}");
    f.add_folder("b");
    EXPECT_THAT(f.text("one"), HasSubstr("// mine"));
    EXPECT_EQ(parsed(f.text("one")), parsed("{'project': [{'path': 'a'}], 'settings': {'tab_size': 5},"
                                            " 'folders': [{'path': 'a'}, {'path': 'b'}]}"));

    f.shown.run("close_folder_list");
    f.shown.run("close_project");
    f.switch_to("one");
    EXPECT_FALSE(f.editor->folders().list() && f.editor->folders().list()->size() > 0);
}

TEST_F(Project, DecidesNeitherWhereTextsAreSavedNorInWhichColoursOfItsOwn)
{
    projects f;
    f.services.write("User/Mine.tmTheme", "");
    for (const std::string scheme : { "Packages/User/Mine.tmTheme", "Packages/User/None.tmTheme", "/p/x.tmTheme", "" })
    {
        f.write("one", "{'settings': {'tab_size': 3, 'default_dir': '/p', 'color_scheme': '" + scheme + "'}}");
        f.switch_to("one");
        value_map expected = { { "tab_size", 3 } };
        if (scheme.ends_with("Mine.tmTheme"))
            expected["color_scheme"] = scheme;
        EXPECT_EQ(f.editor->project_settings()->values, expected) << scheme;
        f.shown.run("close_project");
    }
}

TEST_F(Project, LeavesTheTabsInAMakefile)
{
    project_fixture f({ "Makefile" });
    settings& layer = *f.editor->project_settings();
    layer.values = { { "translate_tabs_to_spaces", true } };
    layer.notify_change();
    f.open("Makefile", "a:");
    f.shown.run("move_to {'to': 'eol'}");
    f.shown.key("enter");
    f.shown.type("b\t");
    EXPECT_EQ(f.marked(), "a:\n\tb\t|");
}

TEST_F(Project, FollowsWhatOtherProgramsDoToItsFile)
{
    projects f;
    f.write("one", "{'folders': [{'path': '.'}, {'path': './a/', 'mine': 1}]}");
    f.switch_to("one");
    f.write("one", "{'folders': [{'path': '.'}, {'path': './a/', 'mine': 1}, {'path': 'theirs'}], 'settings': {}}");
    const std::string root = f.files.path().substr(f.files.path().rfind('/') + 1);
    EXPECT_TRUE(run_until([&] { return f.side_bar_rows() == "FOLDERS " + root + " a theirs"; })) << f.side_bar_rows();

    // This time the folder is added before the change has been noticed.
    f.write("one", "{'folders': [{'path': '.'}, {'path': 'late'}], 'settings': {'tab_size': 5}}");
    f.add_folder("b");
    EXPECT_EQ(parsed(f.text("one")), parsed("{'folders': [{'path': '.'}, {'path': 'late'}, {'path': 'b'}],"
                                            " 'settings': {'tab_size': 5}}"));
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS " + root + " late b");
    EXPECT_EQ(setting_or(*f.editor->project_settings(), "tab_size", 0), 5);
}

TEST_F(Project, KeepsFoldersInTheSessionWhileItsFileCannotBeRead)
{
    projects f;
    f.write("one", "{'folders': [{'path': 'a'}], 'settings': {'tab_size': 3}}");
    f.switch_to("one");
    f.write("one", "{ broken");
    f.add_folder("b");
    value_map session;
    f.editor->write_session(&session, edit_window::open_files);

    edit_window& restored = *f.add_window(f.path("one")).editor;
    restored.read_session(session);
    EXPECT_EQ(restored.folders().list()->description(), "a, b");
    EXPECT_EQ(f.text("one"), "{ broken");
    EXPECT_EQ(f.services.shown_errors().size(), 1u);

    f.write("one", "{'folders': [{'path': 'a'}, {'path': 'c'}]}");
    restored.project().reload_project();
    EXPECT_EQ(parsed(f.text("one")), parsed("{'folders': [{'path': 'a'}, {'path': 'c'}, {'path': 'b'}]}"));
    EXPECT_EQ(restored.folders().list()->description(), "a, c, b");
}

TEST_F(Project, FollowsTheSavesOfItsFileAndSurvivesABrokenOne)
{
    projects f;
    f.write("one", "{'settings': {'tab_size': 3}}");
    f.switch_to("one");
    f.editor->open_file(f.path("one"), FileEncoding::Undefined, -1, 0);
    f.settle();
    const auto tab_size = [&] { return setting_or(*f.editor->project_settings(), "tab_size", 0); };
    EXPECT_EQ(tab_size(), 3);

    f.prefer("{'auto_match_enabled': false}");
    f.save(R"({"folders": [{"path": "a"}], "settings": {"tab_size": 7}})");
    EXPECT_EQ(tab_size(), 7);
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS a");

    f.save("{ broken");
    EXPECT_THAT(f.services.shown_errors(), ElementsAre(AllOf(HasSubstr("parse project"), HasSubstr("one.corvane"))));
    f.add_folder("b");
    EXPECT_EQ(f.text("one"), "{ broken");
    EXPECT_EQ(tab_size(), 7);
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS a b");

    f.save("{}");
    EXPECT_EQ(tab_size(), 0);
    f.add_folder("c");
    EXPECT_EQ(parsed(f.text("one")), parsed("{'folders': [{'path': 'b'}, {'path': 'c'}]}"));
}

TEST_F(Project, TellsOfFailedWritesAndTriesAgain)
{
    projects f;
    f.dialogs.answers = { f.path("missing/one") };
    f.shown.run("save_project_as");
    EXPECT_THAT(f.services.shown_errors(), ElementsAre(StartsWith("Unable to write project " + f.path("missing/one"))));
    EXPECT_EQ(f.editor->project_file_name(), "");
    EXPECT_EQ(f.status(), "");

    f.write("one", "{}");
    f.switch_to("one");
    f.write("one", "broken by another program");
    f.add_folder("a");
    EXPECT_EQ(f.text("one"), "broken by another program");
    EXPECT_EQ(f.services.shown_errors().size(), 2u);

    f.write("one", "{}");
    f.editor->project().sync_project();
    EXPECT_EQ(parsed(f.text("one")), parsed("{'folders': [{'path': 'a'}]}"));
}

TEST_F(Project, AsksAboutTheTextsThatNoWorkspaceHolds)
{
    projects f;
    f.write("one", "{}");
    f.write("two", "{}");
    const auto asked = [&] { return std::exchange(f.dialogs.shown, {}); };

    f.type_in_new_file("no project");
    f.switch_to("one");
    EXPECT_THAT(asked(), ElementsAre("unsaved: New file"));
    EXPECT_EQ(f.tabs(), "[untitled*]");
    f.dialogs.answers = { "discard" };
    f.switch_to("one");
    EXPECT_EQ(f.tabs(), "[(untitled)]");
    asked();

    f.type_in_new_file("in a project");
    EXPECT_TRUE(f.editor->can_close(true, edit_window::open_files_and_contents));
    EXPECT_THAT(f.files.read("one.corvane-workspace"), HasSubstr("in a project"));
    EXPECT_THAT(asked(), IsEmpty());
    EXPECT_FALSE(f.editor->can_close(false, edit_window::open_files));
    asked();

    std::filesystem::remove(f.files / "one.corvane-workspace");
    f.files.make_dir("one.corvane-workspace");
    const auto error_and_question = ElementsAre(StartsWith("error: Unable to write workspace "), "unsaved: New file");
    EXPECT_FALSE(f.editor->can_close(true, edit_window::open_files_and_contents));
    EXPECT_THAT(asked(), error_and_question);
    f.switch_to("two");
    EXPECT_THAT(asked(), error_and_question);
    EXPECT_EQ(f.editor->project_file_name(), f.path("one"));
    EXPECT_EQ(f.tabs(), "[untitled*]");
}

TEST_F(Project, ThatCannotBeReadLeavesTheWindowAndTheFilesAlone)
{
    projects f;
    f.open("a");
    f.write("bad", "{,}");
    f.write("one", "{}");
    f.write("two", "{}");
    f.write("three", "{}");
    f.files.write("one.corvane-workspace", "{\"buffers\": precious");
    f.files.write("two.corvane-workspace", "[]");
    f.files.write("three.corvane-workspace", R"({"buffers": {"first": {"contents": "precious"}}})");
    const struct
    {
        const char* name;
        const char* error;
    } cases[] = {
        { "missing", "Unable to read project " },       { "bad", "parse project" },
        { "one", "one.corvane-workspace.damaged" },     { "two", "parse workspace" },
        { "three", "three.corvane-workspace.damaged" },
    };
    for (const auto& c : cases)
    {
        f.switch_to(c.name);
        EXPECT_THAT(std::exchange(f.dialogs.shown, {}), ElementsAre(HasSubstr(c.error)));
        EXPECT_EQ(f.tabs(), "[a]");
    }
    f.editor->project().switch_workspace("one.corvane-project");
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
    EXPECT_TRUE(f.recent_projects.recent().empty());

    f.switch_to("one");
    f.files.write("one.corvane-workspace", "damaged again");
    f.shown.run("close_project");
    EXPECT_EQ(f.files.read("one.corvane-workspace.damaged"), "{\"buffers\": precious");
    EXPECT_EQ(f.files.read("one.corvane-workspace.changed"), "damaged again");
    EXPECT_TRUE(parsed(f.files.read("one.corvane-workspace")).is_map());
}

TEST_F(Project, ACombinedFileIsSplitOnlyWhenItsWorkspaceIsSafe)
{
    projects f;
    const std::string rest = "'side_bar_width': 222, 'file_history': ['" + std::string(200, 'x') + "']";
    f.write("one", "{'project': [{'path': 'a'}], 'settings': {}, " + rest + '}');
    const std::string combined = f.text("one");

    value workspace, project;
    {
        const full_disk room_for_the_project_alone(100);
        ASSERT_TRUE(f.recent_projects.read_workspace(f.path("one"), &workspace, &project));
    }
    EXPECT_EQ(f.text("one"), combined);

    f.switch_to("one");
    EXPECT_EQ(parsed(f.text("one")), parsed("{'folders': [{'path': 'a'}], 'settings': {}}"));
    EXPECT_EQ(parsed(f.files.read("one.corvane-workspace")), parsed('{' + rest + '}'));
}

TEST_F(Project, IsNotWrittenThroughLinks)
{
    projects f;
    const std::string mine = f.files.write("mine", "{\"mine\": 1}");
    const auto link = [&](const std::string& name, const std::string& target) {
        std::filesystem::create_symlink(target, f.files / name);
    };
    f.write("one", "{'side_bar_width': 222}");
    link("one.corvane-workspace", "not yet");
    link("two.corvane-project", mine);
    link("two.corvane-workspace", mine);
    f.switch_to("one");
    f.switch_to("two");
    f.add_folder("a");
    f.shown.run("close_project");

    EXPECT_EQ(parsed(f.text("two")), parsed("{'mine': 1, 'folders': [{'path': 'a'}]}"));
    EXPECT_EQ(f.files.read("mine"), "{\"mine\": 1}");
    EXPECT_FALSE(std::filesystem::exists(f.files / "not yet"));
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
}

TEST_F(Project, IsNotWrittenWhereALinkHasTakenThePlaceOfItsFolder)
{
    projects f;
    f.write("w/one", "{}");
    f.switch_to("w/one");
    f.type_in_new_file("idea");
    const std::string elsewhere = f.files.make_dir("elsewhere");
    std::filesystem::rename(f.files / "w", f.files / "v");
    std::filesystem::create_directory_symlink(elsewhere, f.files / "w");

    f.add_folder("a");
    f.shown.run("close_project");
    EXPECT_TRUE(std::filesystem::is_empty(elsewhere));
    EXPECT_THAT(f.dialogs.shown, ElementsAre("unsaved: New file"));

    std::filesystem::remove(f.files / "w");
    std::filesystem::rename(f.files / "v", f.files / "w");
    f.add_folder("b");
    f.shown.run("close_project");
    EXPECT_EQ(parsed(f.text("w/one")),
              parsed("{'folders': [{'path': '" + f.files / "a" + "'}, {'path': '" + f.files / "b" + "'}]}"));
    EXPECT_THAT(f.files.read("w/one.corvane-workspace"), HasSubstr("idea"));
}

TEST_F(Project, DoesNotTakeOverAnotherOfItsNameBehindALink)
{
    projects f;
    f.write("mine/app", "{}");
    f.write("theirs/app", "{}");
    f.files.write("theirs/app.corvane-workspace", R"({"build_system": "theirs"})");
    f.switch_to("theirs/app");
    std::filesystem::remove_all(f.files / "theirs");
    std::filesystem::create_directory_symlink("mine", f.files / "theirs");

    f.add_folder("a");
    EXPECT_THAT(f.services.shown_errors(), ElementsAre(StartsWith("Unable to write project ")));
    f.shown.run("close_project");
    EXPECT_THAT(f.dialogs.shown, ElementsAre(StartsWith("error: Unable to write workspace ")));
    EXPECT_EQ(f.text("mine/app"), "{}");
    EXPECT_FALSE(std::filesystem::exists(f.files / "mine/app.corvane-workspace"));
}

TEST_F(Project, FollowsItsFolderToWhereItsLinkLeadsAfterAMove)
{
    projects f;
    f.write("old/w/one", "{'folders': [{'path': 'src'}], 'settings': {'tab_size': 7}}");
    std::filesystem::create_directory_symlink("old/w", f.files / "w");
    f.switch_to("w/one");
    std::filesystem::rename(f.files / "old", f.files / "new");
    std::filesystem::remove(f.files / "w");
    std::filesystem::create_directory_symlink("new/w", f.files / "w");

    f.add_folder("w/more");
    EXPECT_EQ(parsed(f.text("new/w/one")),
              parsed("{'folders': [{'path': 'src'}, {'path': 'more'}], 'settings': {'tab_size': 7}}"));
    f.type_in_new_file("idea");
    f.shown.run("close_project");
    EXPECT_THAT(f.files.read("new/w/one.corvane-workspace"), HasSubstr("idea"));
    EXPECT_THAT(f.dialogs.shown, IsEmpty());
}

TEST_F(Project, IsChosenFromTheRecentOnesThatNoOtherWindowHas)
{
    projects f;
    command* const choose = f.editor->find_command("prompt_select_project");
    EXPECT_FALSE(choose->is_enabled({}));
    for (const char* name : { "taken", "one", "two" })
    {
        f.write(name, "{}");
        f.switch_to(name);
    }
    f.add_window(f.path("taken"));
    f.switch_to("taken");
    f.dialogs.answers = { f.path("taken") };
    f.editor->project().save_workspace_as();
    EXPECT_EQ(f.editor->project_file_name(), f.path("two"));

    px_bring_to_front(f.editor->get_px_window());
    ASSERT_TRUE(run_until([&] { return f.editor->has_input_focus(); }));
    EXPECT_TRUE(choose->is_enabled({}));
    f.choose("prompt_select_project", [&](window& dialog, filter_window& chooser) {
        EXPECT_THAT(rows_of(chooser), ElementsAre(f.path("two"), f.path("one")));
        chooser.set_text("/one.corv");
        f.press(dialog, px_key_enter);
    });
    EXPECT_EQ(f.editor->project_file_name(), f.path("one"));
}
