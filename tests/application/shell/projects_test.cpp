#include "application/project/workspace_copies.h"
#include "application/sheet/text_sheet.h"
#include "application/window/window_folders.h"
#include "base/path.h"
#include "tests/support/application_test.h"
#include "tests/support/as_plain_user.h"
#include "tests/support/value_literal.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_writer.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <filesystem>
#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

namespace
{

class Projects : public application_test
{
protected:
    std::string write_project(const std::string& name) const
    {
        return home.write(name + ".corvane-project", R"({"folders": [{"path": ")" + name + R"("}]})");
    }

    // Of all windows, each as by folder_list::description, or "-".
    std::string folders() const
    {
        finish_work();
        std::string text;
        for (const edit_window* each : windows().editors())
            text +=
                (text.empty() ? "" : " / ") + (each->folders().empty() ? "-" : each->folders().list()->description());
        return text;
    }
};

} // namespace

TEST_F(Projects, RequestsFindTheirWindows)
{
    const std::string one = write_project("one"), two = write_project("two"), three = write_project("three");
    const std::string four = write_project("four"), file = home.write("file", "");
    arguments.projects = { two, one };
    start();
    EXPECT_EQ(folders(), "one");

    windows().handle_command_line({ .files = { file }, .projects = { one } }, nullptr, nullptr);
    EXPECT_EQ(folders(), "one");
    EXPECT_EQ(tabs(), "[file]");

    windows().handle_command_line({ .projects = { two }, .add_to_window = true }, nullptr, nullptr);
    windows().handle_command_line({ .files = { home.make_dir("plain") } }, nullptr, nullptr);
    EXPECT_EQ(folders(), "two / plain");

    windows().open_files({ file.c_str(), three.c_str() });
    dialogs.answers = { home / "four.corvane-workspace" };
    run("prompt_open_project");
    run("open_recent_project {'index': 1}");
    EXPECT_EQ(folders(), "two / plain / three / four");
    const history_list& recent = windows().workspaces().recent();
    EXPECT_THAT(std::vector(recent.begin(), recent.end()), ElementsAre(four, three, two, one));

    run("open_recent_project {'index': 3}");
    EXPECT_EQ(folders(), "two / plain / three / four / one");
    EXPECT_EQ(tabs(), "[(untitled)] / [(untitled)] / [file] / [(untitled)] / [file]");

    run("clear_recent_projects");
    EXPECT_TRUE(recent.empty());
}

TEST_F(Projects, KeepTheirUnsavedTextsWhateverHappensToTheWorkspace)
{
    const std::string one = write_project("one"), workspace = home / "one.corvane-workspace";
    const auto type = [&](const std::string& text) {
        run("new_file");
        run("insert {'characters': '" + text + "'}");
    };
    const auto texts = [&] {
        std::vector<std::string> all;
        for (const sheet* tab : editor().get_sheets())
            all.push_back(toUtf8(tab->get_buffer().str()));
        return all;
    };
    const std::string copies = data_path("Workspaces");
    start();
    windows().open_project(one);
    type("first");
    run("close_project");
    EXPECT_EQ(std::filesystem::status(workspace).permissions(), std::filesystem::perms(0600));

    // As "git clean" does.
    std::filesystem::remove(workspace);
    windows().open_project(one);
    finish_work();
    EXPECT_THAT(texts(), ElementsAre("first"));

    // As another editor does that has had the project open too.
    home.write("one.corvane-workspace", R"({"buffers": [{"contents": "theirs"}], "groups": []})");
    type("second");
    run("close_project");
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("one.corvane-workspace.changed")));
    EXPECT_THAT(home.read("one.corvane-workspace.changed"), HasSubstr("theirs"));
    EXPECT_EQ(std::distance(begin(std::filesystem::directory_iterator(copies)), {}), 1);
    home.write("one.corvane-workspace",
               R"({"buffers": [{"contents": "theirs"}, {"contents": "first"}], "groups": []})");
    windows().open_project(one);
    finish_work();
    EXPECT_THAT(texts(), UnorderedElementsAre("theirs", "first", "second"));
}

TEST_F(Projects, HaveOneWindowAndOneCopyForAllPathsThatLeadToThem)
{
    namespace fs = std::filesystem;
    const std::string real = home.write("real/p.corvane-project", "{}"), linked = home / "link/p.corvane-project";
    fs::create_directory_symlink("real", home / "link");
    start();
    windows().open_project(linked);
    run("new_file");
    run("insert {'characters': 'precious'}");
    windows().open_project(real);
    windows().handle_command_line({ .projects = { real } }, nullptr, nullptr);
    finish_work();
    EXPECT_EQ(windows().editors().size(), 1);
    EXPECT_EQ(editor().project_file_name(), linked);

    for (const std::string& path : { real, linked })
    {
        run("close_project");
        fs::remove(home / "real/p.corvane-workspace");
        windows().open_project(path);
        finish_work();
        EXPECT_EQ(tabs(), "[untitled*]") << path;
    }
    run("close_project");
    fs::remove(home / "real/p.corvane-workspace");
    const fs::path copy = fs::directory_iterator(data_path("Workspaces"))->path();
    fs::rename(copy, copy.parent_path() / (workspace_version(linked) + copy.filename().string().substr(32)));
    windows().open_project(linked);
    finish_work();
    EXPECT_EQ(tabs(), "[untitled*]");
}

TEST_F(Projects, KeepTheirWorkspaceInTheDataFolderWhereItHasNoOtherPlace)
{
    namespace fs = std::filesystem;
    const std::string theirs = home.write("shared/p.corvane-workspace", "theirs");
    home.write("shared/readable.corvane-workspace", "theirs");
    home.write("locked/p.corvane-workspace", R"({"side_bar_width": 3})");
    const std::string projects[] = { home.write("shared/p.corvane-project", "{}"),
                                     home.write("shared/readable.corvane-project", "{}"),
                                     home.write("locked/p.corvane-project", "{}") };
    for (const std::string& folder : { home.path(), home / "shared", home / ".config", data_path("") })
        fs::permissions(folder, fs::perms::all);
    fs::permissions(theirs, fs::perms::none);
    fs::permissions(home / "locked", fs::perms(0555));
    {
        const as_plain_user user;
        workspace_list list;
        for (const std::string& project : projects)
            for (const int width : { 1, 2 })
            {
                const value written = value_map{ { "side_bar_width", width } };
                value workspace, data;
                EXPECT_TRUE(list.write_workspace(project, written));
                EXPECT_TRUE(list.read_workspace(project, &workspace, &data));
                EXPECT_EQ(workspace, written);
            }
    }
    EXPECT_THAT(dialogs.shown, testing::IsEmpty());
    fs::permissions(theirs, fs::perms::owner_all);
    fs::permissions(home / "locked", fs::perms::owner_all);
    EXPECT_EQ(home.read("shared/p.corvane-workspace") + home.read("shared/readable.corvane-workspace"), "theirstheirs");
}

TEST_F(Projects, KeepADamagedCopyOfTheirWorkspace)
{
    const std::string project = home.write("one.corvane-project", "{}");
    workspace_list list;
    value workspace = parsed("{'buffers': [{'contents': 'mine'}]}"), data;
    ASSERT_TRUE(list.write_workspace(project, workspace));
    const std::string copy = std::filesystem::directory_iterator(data_path("Workspaces"))->path();
    for (const char* damaged :
         { R"({"buffers": [{"contents": "precious)", R"({"buffers": {"1": {"contents": "precious"}}})" })
    {
        std::ofstream(copy) << damaged;
        EXPECT_TRUE(list.read_workspace(project, &workspace, &data));
    }
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr(".damaged"), HasSubstr(".damaged 2")));
    EXPECT_TRUE(std::filesystem::exists(copy + ".damaged"));
    EXPECT_TRUE(std::filesystem::exists(copy + ".damaged 2"));
}

TEST_F(Projects, HaveTheirWorkspaceAndItsCopyOrNeither)
{
    const std::string project = home.write("p.corvane-project", "{}"), workspace = home / "p.corvane-workspace";
    const std::string copies = data_path("Workspaces");
    workspace_list list;
    std::ofstream(copies).close();
    EXPECT_FALSE(list.write_workspace(project, value_map()));
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr(copies)));
    EXPECT_FALSE(std::filesystem::exists(workspace));

    std::filesystem::remove(copies);
    std::filesystem::create_directory(workspace);
    EXPECT_FALSE(list.write_workspace(project, value_map()));
    EXPECT_TRUE(std::filesystem::is_empty(copies));
}

TEST_F(Projects, BelieveAWorkspaceOnlyWhenTheUsersEditorHasWrittenIt)
{
    home.write("repo/p.corvane-project", "{}");
    home.write("repo/a", "");
    const std::string place = "'selection': [[1, 1]], 'buffer_size': 3, 'translation.x': 0.0, 'translation.y': 7.0";
    const value all = parsed(
        "{'layout': {'cols': [0, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1]]}, 'groups': [{'selected': 0, 'sheets':"
        " [{'type': 'text', 'buffer': 0, 'file': 'a', 'settings': {" +
        place +
        ", 'zoom_level': 9.0, 'settings': {'default_dir': '/'}}}]}], 'buffers': [{'file': 'a', 'contents':"
        " 'abc', 'file_size': 3, 'file_write_time': 1, 'file_is_gone': true, 'encoding_is_chosen': true, 'settings':"
        " {'scratch': true}}], 'build_system': '/x', 'command_palette': {}, 'output.x': {}, 'unwritten_project': {},"
        " 'selected_group': 0}");
    const value tabs = parsed("{'layout': {'cols': [0, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1]]}, 'groups':"
                              " [{'selected': 0, 'sheets': [{'type': 'text', 'buffer': 0, 'file': 'a', 'settings': {" +
                              place +
                              "}}]}], 'buffers': [{'file': 'a', 'contents': 'abc', 'settings': {}, 'file_folder':"
                              " '~/repo'}], 'selected_group': 0}");
    workspace_list list;
    const auto read_from = [&](const std::string& folder) {
        value workspace, project;
        EXPECT_TRUE(list.read_workspace(home / (folder + "/p.corvane-project"), &workspace, &project));
        return workspace;
    };

    string_buffer text;
    write_pretty_value(all, &text);
    home.write("repo/p.corvane-workspace", text.str());
    EXPECT_EQ(read_from("repo"), tabs);

    ASSERT_TRUE(list.write_workspace(home / "repo/p.corvane-project", all));
    EXPECT_EQ(read_from("repo"), all);
    std::filesystem::rename(home / "repo", home / "moved");
    EXPECT_EQ(read_from("moved"), all);
    EXPECT_THAT(dialogs.shown, testing::IsEmpty());
}

TEST_F(Projects, KeepTheFormOfAFileWhenTheyMoveToAnotherComputer)
{
    const std::string project = home.write("p.corvane-project", "{}");
    const std::string file = home.write("latin.txt", "caf\xE9\r\n");
    start();
    windows().open_project(project);
    editor().open_file(file, FileEncoding::Undefined, -1, 0);
    finish_work();
    run("insert {'characters': 'new '}");
    run("close_project");
    std::filesystem::remove_all(data_path("Workspaces"));

    windows().open_project(project);
    finish_work();
    dialogs.answers = { "ok" };
    run("save");
    EXPECT_EQ(home.read("latin.txt"), "new caf\xE9\r\n");
    EXPECT_THAT(dialogs.shown.back(), HasSubstr("Do you want to overwrite it?"));
}

TEST_F(Projects, TakeALongWorkspaceOnlyFromTheUsersEditor)
{
    const std::string project = home.write("p.corvane-project", "{}");
    const value all = value_map{ { "buffers", value_array{ value_map{ { "contents", std::string(5 << 20, 'x') } } } } };
    workspace_list list;
    value workspace, data;
    ASSERT_TRUE(list.write_workspace(project, all));
    EXPECT_TRUE(list.read_workspace(project, &workspace, &data));
    EXPECT_EQ(workspace, all);
    EXPECT_THAT(dialogs.shown, testing::IsEmpty());

    std::filesystem::remove_all(data_path("Workspaces"));
    EXPECT_TRUE(list.read_workspace(project, &workspace, &data));
    EXPECT_EQ(workspace, value(value_map()));
    EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("p.corvane-workspace.damaged")));

    std::string buffers = "{}";
    for (int i = 0; i < 3000; i++)
        buffers += ", {}";
    const std::string tabs = "{\"layout\": {}, \"buffers\": [" + buffers + "]}";
    // Some project files hold their workspace.
    for (const char* file : { "p.corvane-workspace", "p.corvane-project" })
    {
        home.write(file, tabs);
        EXPECT_FALSE(list.read_workspace(project, &workspace, &data)) << file;
        EXPECT_THAT(dialogs.shown.back(), HasSubstr("Too many tabs"));
    }
    EXPECT_TRUE(list.read_workspace(project, &workspace, &data));
}

TEST_F(Projects, BringNobodyElsesTextsIntoTheUsersFiles)
{
    const std::string project = home.write("repo/p.corvane-project", R"({"folders": [{"path": ".."}]})");
    const std::string mine = home.write("mine", "");
    home.write("repo/src/old", "");
    home.write("repo/.git/config", "");
    std::filesystem::create_directory_symlink("..", home / "repo/up");
    std::filesystem::create_symlink("../mine", home / "repo/link");
    const auto write_workspace = [&](const std::vector<std::string>& files) {
        value_array buffers;
        for (const std::string& file : files)
            buffers.push_back(value_map{ { "file", file }, { "contents", "theirs" } });
        string_buffer text;
        write_pretty_value(value_map{ { "buffers", buffers } }, &text);
        home.write("repo/p.corvane-workspace", text.str());
    };
    // Those of unsaved documents; a name in () belongs to an untitled one.
    const auto files = [&] {
        std::vector<std::string> all;
        for (const sheet* tab : editor().get_sheets())
            all.push_back(tab->get_file_path().empty() ? '(' + tab->get_name() + ')' : tab->get_file_path());
        return all;
    };
    start();
    write_workspace({ "src/old", "src/new", "../mine", mine, "up/mine", "link", ".git/config" });
    windows().open_project(project);
    finish_work();
    const auto untitled = [&](const std::string& name) { return "(Unsaved: " + display_path(home / name) + ')'; };
    EXPECT_THAT(files(),
                ElementsAre(home / "repo/src/old", untitled("repo/src/new"), untitled("mine"), untitled("mine"),
                            untitled("repo/up/mine"), untitled("repo/link"), untitled("repo/.git/config")));
    run("close_project");

    // The user's own keep their files.
    std::filesystem::remove(home / "repo/p.corvane-workspace");
    windows().open_project(project);
    editor().open_file(mine, FileEncoding::Undefined, -1, 0);
    finish_work();
    run("insert {'characters': 'text'}");
    run("close_project");
    windows().open_project(project);
    finish_work();
    EXPECT_THAT(files(), testing::Contains(mine));
}

TEST_F(Projects, CannotHaveTheUsersTypingThrownAwayUnasked)
{
    const std::string project = home.write("repo/p.corvane-project", "{}");
    home.write("repo/old", "");
    home.write("repo/p.corvane-workspace", R"({"buffers": [{"file": "old", "settings": {"scratch": true}},
        {"contents": "", "settings": {"scratch": true}}], "groups": [{"sheets": [
        {"type": "text", "buffer": 0, "file": "old"}, {"type": "text", "buffer": 1}]}]})");
    start();
    windows().open_project(project);
    finish_work();
    for (sheet* tab : editor().get_sheets())
    {
        editor().select_sheet(tab);
        run("insert {'characters': 'mine'}");
    }
    EXPECT_EQ(tabs(), "old* [untitled*]");
}

TEST_F(Projects, KeepAStrangersTextInTheFolderWhereItWasFound)
{
    const std::string project = home.write("repo/p.corvane-project", "{}");
    const std::string elsewhere = home.make_dir("elsewhere");
    home.write("repo/src/file", "");
    const auto write_workspace = [&] {
        home.write("repo/p.corvane-workspace",
                   R"({"buffers": [{"file": "src/file", "contents": "theirs", "file_folder": ")" + elsewhere +
                       R"("}]})");
    };
    start();
    write_workspace();
    windows().open_project(project);
    finish_work();
    std::filesystem::remove_all(home / "repo/src");
    std::filesystem::create_directory_symlink(elsewhere, home / "repo/src");

    const auto saves_nothing_unasked = [&] {
        dialogs.shown.clear();
        run("save_all");
        EXPECT_THAT(dialogs.shown, ElementsAre(HasSubstr("repo/src/file\n\nNow leads to another folder")));
        EXPECT_TRUE(std::filesystem::is_empty(elsewhere));
    };
    saves_nothing_unasked();
    run("close_project");
    write_workspace();
    windows().open_project(project);
    finish_work();
    saves_nothing_unasked();
}

TEST_F(Projects, ComeBackWithTheSession)
{
    const std::string one = write_project("one");
    write_data("Settings/Session.corvane_session",
               "{'workspaces': {'recent_workspaces': ['/old.corvane-project']}, 'windows': [{'workspace_name': '" +
                   one + "'}, {'folders': [{'path': '" + home.make_dir("plain") + "'}]}]}");
    start();
    EXPECT_EQ(folders(), "one / plain");

    value recent;
    get_child(windows().write_session(edit_window::open_files), "workspaces", &recent);
    EXPECT_EQ(recent, parsed("{'recent_workspaces': ['" + one + "', '/old.corvane-project']}"));
}
