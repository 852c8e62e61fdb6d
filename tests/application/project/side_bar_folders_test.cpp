#include "application/window/folder_handler.h"
#include "application/window/window_variables.h"
#include "tests/application/project/project_fixture.h"
#include "ui/settings/value_conversion.h"

#include <filesystem>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace
{

class SideBarFolders : public desktop_test
{};

point middle_of(const project_fixture& f, const std::string& label)
{
    int row = 0;
    while (row < f.tree().get_num_rows() && f.label(row) != label)
        row++;
    const table_row* const shown = f.tree().get_row_control(row);
    if (!shown)
        throw std::runtime_error(label + " is not in view");
    const rect r = shown->window_space_bounds();
    return { 100, (r.y1 + r.y2) / 2 };
}

void click(project_fixture& f, const std::string& label, int clicks = 1, uint32_t modifiers = 0)
{
    f.shown.click(middle_of(f, label), px_button_t::left, clicks, modifiers);
    f.settle();
}

void write_tree(const project_fixture& f)
{
    for (const char* name : { "p/src/deep/c.txt", "p/src/b.txt", "p/a.txt", "p/z.txt" })
        f.files.write(name, name);
}

} // namespace

TEST_F(SideBarFolders, ComeAndGo)
{
    project_fixture f;
    write_tree(f);
    f.dialogs.answers = { f.files / "p", f.files.make_dir("q") + '\n' + f.files / "p/a.txt" + '\n' + f.files / "p" };
    f.files.write("q/hidden", "");
    for (int i = 0; i < 2; i++)
    {
        f.shown.run("prompt_add_folder");
        f.settle();
    }
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p src a.txt z.txt q");
    EXPECT_EQ(f.tabs(), "");
    EXPECT_THAT(window_title(*f.editor), HasSubstr("p, q"));
    EXPECT_EQ(expand_variables(*f.editor, "$folder"), f.files / "p");
    EXPECT_THAT(std::vector(f.folder_history.begin(), f.folder_history.end()),
                ElementsAre(f.files / "q", f.files / "p"));
    EXPECT_FALSE(f.editor->is_empty());

    // The folders are reason enough for the window to stay.
    f.prefer("{'close_windows_when_empty': true}");
    f.open("p/a.txt");
    f.editor->close_file();
    f.settle();
    ASSERT_TRUE(f.shown.get());

    f.shown.run("remove_folder {'dirs': ['" + f.files / "p" + "']}");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS q");
    f.shown.run("remove_folder {'dirs': ['/elsewhere', '" + f.files / "q" + "']}");
    EXPECT_EQ(f.side_bar_rows(), "");
    EXPECT_TRUE(f.editor->is_empty());
}

TEST_F(SideBarFolders, AreNamedInFullAfterADoubleClickOnTheSplitter)
{
    project_fixture f;
    f.files.write("p/a name that is longer than the side bar is wide.txt", "");
    f.add_folder("p");
    const auto name = [&] { return f.tree().get_row_control(f.tree().get_num_rows() - 1)->get_content(); };
    const auto fits = [&] { return name()->bounds().width() >= name()->calculate_size().preferred.x; };
    EXPECT_FALSE(fits());
    EXPECT_EQ(name()->clipped_window_space_bounds(), name()->window_space_bounds()) << "it is cut, and does not fade";

    f.shown.press({ f.editor->get_side_bar().get_control()->bounds().x2, 200 }, px_button_t::left, 2);
    f.settle();
    EXPECT_TRUE(fits());
}

TEST_F(SideBarFolders, PreviewAndOpenTheirFiles)
{
    project_fixture f;
    write_tree(f);
    f.add_folder("p");

    click(f, "src");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p [src] deep b.txt a.txt z.txt");
    click(f, "src", 2);
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p [src] deep b.txt a.txt z.txt") << "a double click opens it once";
    click(f, "b.txt");
    EXPECT_EQ(f.tabs(), "[(b.txt)]");
    click(f, "a.txt");
    click(f, "a.txt", 2);
    EXPECT_EQ(f.tabs(), "[a.txt]");
    EXPECT_TRUE(f.text_has_focus());
    f.shown.picture().save("side_bar_folders");

    f.shown.run("focus_side_bar");
    f.shown.key("down");
    f.settle();
    EXPECT_EQ(f.tabs(), "a.txt [(z.txt)]");
    EXPECT_TRUE(f.tree().has_input_focus());

    // The selection follows the tabs, and the keys start from there; and the open files shift the rows.
    f.editor->select_by_index(0);
    f.shown.run("focus_side_bar");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p src deep b.txt [a.txt] z.txt");
    f.shown.run("toggle_open_files");
    f.settle();
    click(f, "b.txt");
    click(f, "b.txt", 2);
    f.editor->select_by_index(0);
    EXPECT_EQ(f.side_bar_rows(), "OPEN FILES [a.txt] b.txt FOLDERS p src deep b.txt [a.txt] z.txt");
}

TEST_F(SideBarFolders, LightTheFileInFrontAndNoOther)
{
    project_fixture f;
    write_tree(f);
    f.open("p/a.txt");
    f.add_folder("p"); // which is read only now
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p src [a.txt] z.txt");
    f.open("outside");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p src a.txt z.txt");

    f.editor->open_file(f.files / "p/new.txt", FileEncoding::Undefined, -1, 0);
    f.settle();
    f.shown.type("x");
    f.shown.run("save");
    EXPECT_TRUE(run_until([&] { return f.side_bar_rows() == "FOLDERS p src a.txt [new.txt] z.txt"; }));

    // What the user has selected stays when files come and go.
    click(f, "src");
    f.files.write("p/more.txt", "");
    EXPECT_TRUE(run_until([&] { return f.side_bar_rows().find("more.txt") != std::string::npos; }));
    EXPECT_THAT(f.side_bar_rows(), HasSubstr("[src]"));
}

TEST_F(SideBarFolders, AreWalkedAndOpenedWithTheKeys)
{
    project_fixture f;
    write_tree(f);
    f.add_folder("p");

    f.shown.key("ctrl+0");
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS [p] src a.txt z.txt");
    f.keys({ "down", "enter" });
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p [src] deep b.txt a.txt z.txt");
    f.keys({ "down", "down" });
    f.settle();
    EXPECT_EQ(f.tabs(), "[(b.txt)]");
    EXPECT_TRUE(f.tree().has_input_focus());
    f.shown.key("enter");
    EXPECT_EQ(f.tabs(), "[b.txt]");
    EXPECT_TRUE(f.text_has_focus());

    // Escape goes to the file that was asked for, also when that is still being read.
    f.keys({ "ctrl+0", "down", "escape" });
    EXPECT_EQ(f.tabs(), "b.txt [(a.txt)]");
    EXPECT_TRUE(f.text_has_focus());
    f.settle();

    bool has_menu = false;
    f.shown.key("ctrl+0");
    px_set_timeout(
        [&] {
            has_menu = true;
            xdotool("key Escape");
        },
        0);
    f.shown.key("shift+f10");
    EXPECT_TRUE(has_menu);

    f.shown.run("toggle_open_files");
    f.settle();
    f.shown.key("ctrl+0");
    f.tree().move_to_begin();
    EXPECT_EQ(f.tabs(), "[b.txt]");
    f.shown.key("enter");
    EXPECT_TRUE(f.text_has_focus());
}

TEST_F(SideBarFolders, GiveTheKeysToAFileThatIsClicked)
{
    project_fixture f;
    write_tree(f);
    f.add_folder("p");
    click(f, "a.txt");
    f.open("p/z.txt");
    f.shown.key("ctrl+0");
    click(f, "a.txt");
    f.shown.type("x");
    EXPECT_EQ(f.tabs(), "z.txt [a.txt*]");

    f.shown.run("toggle_open_files");
    f.settle();
    f.shown.key("ctrl+0");
    click(f, "z.txt");
    f.shown.type("x");
    EXPECT_EQ(f.tabs(), "[z.txt*] a.txt*");

    // A second click turns to the tree.
    click(f, "z.txt");
    EXPECT_TRUE(f.tree().has_input_focus());
}

// The one before stays on display while the next is being read.
TEST_F(SideBarFolders, ChangeNoTextWhileTheyAreWalked)
{
    project_fixture f;
    write_tree(f);
    f.add_folder("p");
    f.shown.run("focus_side_bar");
    f.keys({ "down", "down" });
    f.settle();
    const SP<sheet> before = f.editor->get_selected_sheet(true);
    ASSERT_TRUE(before);

    f.keys({ "down", "delete", "tab", "ctrl+x" });
    EXPECT_TRUE(before->get_content()->parent()) << "the next one has been read already";
    EXPECT_EQ(before->get_buffer().str(), L"p/a.txt");
    f.settle();
    EXPECT_EQ(f.tabs(), "[(z.txt)]");
    EXPECT_TRUE(f.tree().has_input_focus());
}

TEST_F(SideBarFolders, RevealAFileThatIsFoldedAndOutOfView)
{
    project_fixture f;
    for (int i = 0; i < 100; i++)
        f.files.write("p/src/" + std::to_string(i), "");
    f.add_folder("p");
    f.shown.run("toggle_side_bar");

    f.open("outside");
    f.shown.run("reveal_in_side_bar");
    EXPECT_EQ(f.status(), "File not found in open folders");
    EXPECT_EQ(f.side_bar_rows(), "");

    f.open("p/src/z");
    ASSERT_TRUE(run_until([&] { return f.editor->folders().list()->row_for_file(f.files / "p/src/z") >= 0; }));
    f.shown.run("reveal_in_side_bar");
    ASSERT_TRUE(f.shown.finish_animations());
    f.settle();
    EXPECT_THAT(f.side_bar_rows(), EndsWith(" [z]"));
    EXPECT_LT(middle_of(f, "z").y, f.window_size.y);
}

TEST_F(SideBarFolders, PutTheSelectedPathsIntoTheirMenus)
{
    project_fixture f;
    write_tree(f);
    f.services.write("User/Side Bar.corvane-menu", R"([{"command": "mine", "args": {"dirs": [], "files": []}}])");
    f.add_folder("p");
    f.shown.run("toggle_open_files");
    f.settle();
    for (const int row : { 0, 1, 2, 3, 4 })
        f.tree().select_row(row, select_flag_no_notify);

    const folder_handler handler(*f.editor, *f.editor->folders().list());
    const value dirs = value_array{ f.files / "p", f.files / "p/src" };
    const auto arguments = [&](int row, const char* command) {
        for (const value menu = handler.menu_for_row(row); const value& item : menu.as_vector())
            if (std::string name; get_child(item, "command", &name) && name == command)
                return item.as_map().at("args");
        return value();
    };
    EXPECT_EQ(arguments(1, "remove_folder"), (value_map{ { "dirs", dirs } }));
    EXPECT_EQ(arguments(2, "remove_folder"), value());
    EXPECT_EQ(arguments(2, "mine"), (value_map{ { "dirs", dirs }, { "files", value_array{ f.files / "p/a.txt" } } }));
}

TEST_F(SideBarFolders, AreReorderedByDraggingAndComeBackWithTheSession)
{
    project_fixture f;
    for (const char* name : { "a", "b", "c" })
        f.editor->folders().add_folder(f.files.make_dir(name), false);
    f.settle();
    f.shown.drag(middle_of(f, "a"), middle_of(f, "c"));
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS b c [a]");

    value_map whole, bare;
    f.editor->write_session(&whole, edit_window::open_files);
    f.editor->write_session(&bare, edit_window::window_only);
    f.shown.run("close_folder_list");
    f.editor->read_session(bare);
    EXPECT_EQ(f.side_bar_rows(), "");
    f.editor->read_session(whole);
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS b c a");
    f.settle();
}

TEST_F(SideBarFolders, FollowABuildThatWritesManyFiles)
{
    project_fixture f;
    f.files.write("p/z.txt", "");
    f.files.make_dir("p/out");
    f.add_folder("p");
    click(f, "out");
    click(f, "z.txt");

    constexpr int count = 2000;
    for (int i = 0; i < count; i++)
    {
        f.files.write("p/out/" + std::to_string(i), "");
        if (i % 500 == 0)
            f.settle();
    }
    ASSERT_TRUE(run_until([&] { return f.tree().get_num_rows() == count + 4; }));
    EXPECT_EQ(f.label(f.tree().get_selected_row()), "z.txt");

    std::filesystem::remove_all(f.files / "p/out");
    ASSERT_TRUE(run_until([&] { return f.tree().get_num_rows() == 3; }));
    EXPECT_EQ(f.side_bar_rows(), "FOLDERS p [z.txt]");
}

TEST_F(SideBarFolders, ComeBackOpenAfterTheyWereGone)
{
    project_fixture f;
    write_tree(f);
    f.files.write("p/src/shut/d.txt", "");
    f.add_folder("p");
    click(f, "src");
    click(f, "deep");
    const std::string before = f.side_bar_rows();
    EXPECT_EQ(before, "FOLDERS p src [deep] c.txt shut b.txt a.txt z.txt");

    for (const char* gone : { "p/src", "p/src/deep", "p" })
    {
        std::filesystem::rename(f.files / gone, f.files / "away");
        ASSERT_TRUE(run_until([&] { return f.side_bar_rows().find("c.txt") == std::string::npos; })) << gone;
        std::filesystem::rename(f.files / "away", f.files / gone);
        EXPECT_TRUE(run_until([&] { return f.side_bar_rows() == "FOLDERS p src deep c.txt shut b.txt a.txt z.txt"; }))
            << gone << ": " << f.side_bar_rows();
    }
}

TEST_F(SideBarFolders, LetTheirWindowCloseDuringAScan)
{
    project_fixture f;
    write_tree(f);
    edit_window* const other = f.add_window().editor.get();
    const SP<edit_window::reference> handle = other->get_reference();
    other->folders().add_folder(f.files / "p", true);
    f.windows.pop_back();
    f.settle();
    EXPECT_FALSE(handle->window);
}

TEST_F(SideBarFolders, GiveTheirFilesToGotoAnythingAndOpenFile)
{
    project_fixture f;
    write_tree(f);
    f.files.write("p/picture.png", "");
    f.add_folder("p");
    f.open("p/a.txt");

    f.shown.key("ctrl+p");
    f.shown.type("dc");
    f.settle();
    EXPECT_THAT(f.rows(), ElementsAre("[src/deep/c.txt]"));
    EXPECT_EQ(f.tabs(), "a.txt [(c.txt)]");
    f.shown.key("escape");
    EXPECT_EQ(f.tabs(), "[a.txt]");

    f.add_folder("q");
    f.shown.key("ctrl+p");
    f.shown.type("dc");
    EXPECT_THAT(f.rows(), ElementsAre("[p/src/deep/c.txt]"));
    f.shown.key("enter");
    f.settle();
    EXPECT_EQ(f.tabs(), "a.txt [c.txt]");

    f.choose("prompt_select_file", [](window& dialog, filter_window& chooser) {
        EXPECT_THAT(rows_of(chooser), ElementsAre("a.txt", "z.txt", "src/b.txt", "[src/deep/c.txt]"));
        dialog.close();
    });
}
