#include "tests/application/window/window_test.h"
#include "ui/model/history_list.h"

namespace
{

constexpr point nudge = { 4, 0 }; // starts a drag

point origin_of(const edit_window& editor)
{
    return px_window_position(editor.get_px_window());
}

void place(const edit_window& editor, point corner)
{
    px_set_window_position(editor.get_px_window(), corner, false);
    settle();
}

// On the screen.
point middle_of(edit_window& editor, const control* part)
{
    editor.update_layout();
    const rect area = part->window_space_bounds();
    return origin_of(editor) + point{ std::floor((area.x1 + area.x2) / 2), std::floor((area.y1 + area.y2) / 2) };
}

tabset_control* strip_of(const edit_window& editor)
{
    return editor.sheets().get_group_tabset(0);
}

// Drags a tab of the first window to a point of the screen.
void drag_tab(editor_fixture& f, int index, point to)
{
    f.editor->update_layout();
    const point from = middle_of(*f.editor, strip_of(*f.editor)->get_tab(index)->get_content()) - origin_of(*f.editor);
    to = to - origin_of(*f.editor);
    f.shown.press(from);
    for (const point on_the_way : { from + nudge, to, to })
        f.shown.move_mouse(on_the_way);
    f.shown.release(to);
    drain_main_queue();
}

class TabDrag : public desktop_test
{};

} // namespace

TEST_F(TabDrag, IntoAnotherWindowTakesAllAlongAndOutlivesTheFirst)
{
    editor_fixture f;
    open_tabs(f, { "a", "b*" });
    const SP<text_sheet> moved = f.editor->find_open_file("b");
    int closed = 0;
    moved->add_on_close([&] { closed++; });

    editor_fixture::editor_window& other = f.add_window();
    other.editor->new_file("");
    other.editor->project_settings()->values["tab_size"] = 7;
    place(*f.editor, { 50, 100 });
    place(*other.editor, { 1000, 100 });
    drag_tab(f, 1, middle_of(*other.editor, strip_of(*other.editor)));

    EXPECT_EQ(f.tabs(), "[a]");
    EXPECT_EQ(describe_tabs(*other.editor), "untitled [b*]");
    EXPECT_EQ(strip_of(*f.editor)->get_num_tabs(), 1);
    EXPECT_EQ(strip_of(*other.editor)->get_num_tabs(), 2);
    EXPECT_EQ(strip_of(*other.editor)->get_selected_tab(), 1);
    EXPECT_THAT(window_title(*f.editor), testing::EndsWith("a"));
    EXPECT_THAT(window_title(*other.editor), testing::EndsWith("b •"));
    EXPECT_EQ(moved->get_buffer().options.tabSize, 7);
    EXPECT_EQ(f.editor->file_history().size(), 0u);

    f.windows.pop_front();
    drain_main_queue();
    other.shown.type("y ");
    other.shown.run("auto_complete");
    other.shown.run("save");
    other.shown.paint();
    EXPECT_EQ(f.files.read("b"), "xy ");
    EXPECT_EQ(closed, 0);
    other.shown.run("close_file");
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(f.dialogs.shown, lines{});
}

TEST_F(TabDrag, OverAWindowOfTheEditorItGoesBack)
{
    editor_fixture f;
    open_tabs(f, { "a", "b*", "c" });
    place(*f.editor, { 50, 100 });
    const point strip = middle_of(*f.editor, strip_of(*f.editor));
    // Among them the title, which lies above the window's content.
    for (const point away : { point{ 0, 40 }, { 0, 300 }, { 0, origin_of(*f.editor).y - strip.y - 10 } })
    {
        drag_tab(f, 1, strip + away);
        EXPECT_EQ(f.tabs(), "a [b*] c") << away;
        EXPECT_EQ(f.windows.size(), 1u) << away;
    }
}

TEST_F(TabDrag, IntoTheOpenMakesAWindowWithTheTabUnderThePointer)
{
    editor_fixture f;
    open_tabs(f, { "a*", "b" });
    place(*f.editor, { 50, 100 });
    const point in_the_open = { 1200, 700 };
    drag_tab(f, 0, in_the_open);

    ASSERT_EQ(f.windows.size(), 2u);
    editor_fixture::editor_window& made = f.windows.back();
    EXPECT_EQ(f.tabs(), "[b]");
    ASSERT_EQ(describe_tabs(*made.editor), "[a*]");
    settle();
    made.editor->update_layout();
    EXPECT_TRUE(
        strip_of(*made.editor)->get_tab(0)->window_space_bounds().contains(in_the_open - origin_of(*made.editor)));
    made.shown.type("y");
    made.shown.run("save");
    EXPECT_EQ(f.files.read("a"), "xy");
    EXPECT_EQ(f.dialogs.shown, lines{});
}
