#include "application/pane/group_area.h"
#include "application/window/side_bar.h"
#include "application/window/window_display.h"
#include "px/menu.h"
#include "tests/application/window/window_test.h"
#include "ui/table/tree_control.h"
#include "ui/theme/states.h"

namespace
{

class Display : public desktop_test
{};

// What is really on the screen.
std::string visible_parts(edit_window& editor)
{
    editor.update_layout();
    const sheet* shown = editor.get_selected_sheet(true);
    const std::pair<const char*, bool> parts[] = {
        { "menu ", !px_get_auto_hide_menu(editor.get_px_window()) },
        { "side_bar ", editor.groups().get_control()->bounds().x1 > 0 },
        { "tabs ", shown->get_content()->window_space_bounds().y1 > 0 },
        { "gutter ", *shown->get_view()->options()->find("gutter") == true },
        { "status_bar ", editor.groups().get_control()->bounds().y2 < editor.bounds().y2 },
    };
    std::string names;
    for (const auto& [name, visible] : parts)
        names += visible ? name : "";
    return names;
}

point middle_of_row(edit_window& editor, int row)
{
    editor.update_layout();
    const rect r = editor.get_side_bar().tree().get_row_control(row)->window_space_bounds();
    return { 80, (r.y1 + r.y2) / 2 };
}

} // namespace

TEST_F(Display, EachModeKeepsItsOwnParts)
{
    editor_fixture f;
    f.open("a");
    const char* const enter = "enter";
    const char* const leave = "leave";
    const std::pair<const char*, const char*> steps[] = {
        { "toggle_side_bar", "menu tabs gutter status_bar " }, // it has nothing to show
        { "toggle_open_files", "menu side_bar tabs gutter status_bar " },
        { "toggle_status_bar", "menu side_bar tabs gutter " },
        { enter, "menu " },
        { "toggle_tabs", "menu tabs " },
        { "toggle_menu", "tabs " },
        { leave, "menu side_bar tabs gutter " },
        { "toggle_side_bar", "menu tabs gutter " },
        { enter, "tabs " },
    };
    for (const auto& [command, parts] : steps)
    {
        if (command == enter)
            f.editor->display().set_distraction_free_mode(true);
        else if (command == leave)
            f.shown.send({ .type = px_event_type::full_screen_exit });
        else
            f.shown.run(command);
        EXPECT_EQ(visible_parts(*f.editor), parts) << command;
    }
}

TEST_F(Display, DistractionFreeModeComesAndGoesWithFullScreen)
{
    editor_fixture f;
    f.open("a");
    f.shown.run("distraction_free");
    ASSERT_TRUE(run_until([&] { return px_get_full_screen(f.shown->px_window()); }));
    EXPECT_EQ(visible_parts(*f.editor), "menu ");

    f.shown.run("full_screen");
    ASSERT_TRUE(run_until([&] { return !px_get_full_screen(f.shown->px_window()); }));
    EXPECT_EQ(visible_parts(*f.editor), "menu tabs gutter status_bar ");
}

TEST_F(Display, ANewWindowStartsLikeTheLastButWithoutItsDocuments)
{
    editor_fixture f;
    f.open("a");
    for (const char* command : { two_columns, "toggle_menu", "toggle_tabs", "toggle_open_files" })
        f.shown.run(command);
    f.editor->update_session_settings(f.session);
    EXPECT_EQ(f.session->values["new_window_width"], 800.0);

    edit_window& next = *edit_window::of(f.new_window(0, ""));
    EXPECT_EQ(describe_tabs(next), "[(untitled)] | ");
    EXPECT_EQ(visible_parts(next), "side_bar gutter status_bar ");
}

TEST_F(Display, TheSideBarLeavesRoomForTheGroups)
{
    editor_fixture f;
    f.shown.run("toggle_open_files");
    const auto shown_width = [&] {
        f.editor->update_layout();
        return f.editor->groups().get_control()->bounds().x1;
    };
    for (const auto& [restored, shown] : { std::pair(-20.0, 0), { 150.5, 150 }, { 5000.0, 750 } })
    {
        f.editor->read_session({ { "side_bar_width", restored } });
        EXPECT_EQ(shown_width(), shown);
    }
    for (const auto& [to, shown] : { std::pair(300.0, 300), { 10.0, 50 }, { 790.0, 750 } })
    {
        f.shown.drag({ shown_width(), 200 }, { to, 200 });
        EXPECT_EQ(shown_width(), shown);
    }
}

TEST_F(Display, TheSideBarSelectsTabsAndGivesTheKeysBack)
{
    editor_fixture f;
    open_tabs(f, { "a", "b" });
    f.shown.run("toggle_open_files");
    f.shown.click(middle_of_row(*f.editor, 1));
    EXPECT_EQ(f.tabs(), "[a] b");

    f.shown.run("focus_side_bar");
    f.shown.key("down");
    f.shown.type("lost");
    f.shown.key("escape");
    f.shown.type("1");
    f.shown.run("focus_side_bar");
    f.shown.run("toggle_side_bar");
    f.shown.type("2");
    EXPECT_EQ(f.tabs(), "a [b*]");
    EXPECT_EQ(f.marked(), "12|");
}

TEST_F(Display, TheThemeAndTheMenusLearnHowBrightTheColourSchemeIs)
{
    px_set_menu({ .children = { { .caption = "File", .children = { { "New", "new_file" } } } } });
    editor_fixture f({ "C++" }, { 1000, 640 });
    f.open("notes.txt", "Buy milk.\n");
    f.open("main.cpp", "#include <cstdio>\n\n// Says hello.\nint main()\n{\n    std::puts(\"hello\");\n}\n");
    f.shown.run("toggle_open_files");
    f.editor->show_panel("console", {});
    ASSERT_TRUE(f.shown.finish_animations());
    f.shown.picture().save("edit_window");
    const auto menu_bar_becomes = [corner = px_window_position(f.shown->px_window())](color expected) {
        const int x = int(corner.x) + 500, y = int(corner.y) - 5;
        return run_until([=] { return screen_picture({ x, y, x + 1, y + 1 }).at(0, 0) == expected; });
    };
    EXPECT_TRUE(f.editor->state_flags() & (state_file_dark | state_file_medium_dark));
    EXPECT_TRUE(menu_bar_becomes({ 19, 22, 30, 255 }));

    f.prefer("{'color_scheme': ''}");
    EXPECT_TRUE(f.editor->state_flags() & state_file_light);
    EXPECT_TRUE(menu_bar_becomes({ 240, 238, 232, 255 }));
}
