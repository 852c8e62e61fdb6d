#include "application/pane/grid_layout.h"
#include "application/window/side_bar.h"
#include "application/window/window_display.h"
#include "tests/support/editor_fixture.h"
#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"
#include "tests/support/value_literal.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/label_control.h"

namespace
{

grid_layout columns(int count)
{
    grid_layout layout{ { 0.0 }, { 0.0, 1.0 }, {} };
    for (int i = 0; i < count; ++i)
    {
        layout.cols.push_back(double(i + 1) / count);
        layout.cells.push_back({ i, 0, i + 1, 1 });
    }
    return layout;
}

point middle_of(const control* c)
{
    const rect area = c->window_space_bounds();
    return { std::floor((area.x1 + area.x2) / 2), std::floor((area.y1 + area.y2) / 2) };
}

std::string text_of(const control* label)
{
    return dynamic_cast<const label_control&>(*label).get_text();
}

// The strips and the containers must show what the list holds.
void expect_screen_in_step(edit_window& editor)
{
    editor.update_layout();
    for (int group = 0; group < editor.num_groups(); ++group)
    {
        const tabset_control& strip = *editor.sheets().get_group_tabset(group);
        const std::vector<sheet*> tabs = editor.get_sheets_in_group(group);
        const sheet* const shown = editor.get_selected_sheet_in_group(group, true);
        ASSERT_EQ(strip.get_num_tabs(), int(tabs.size()));
        for (int i = 0; i < strip.get_num_tabs(); ++i)
        {
            EXPECT_EQ(text_of(strip.get_tab(i)->get_content()), tabs[i]->get_name());
            EXPECT_EQ(bool(strip.get_tab(i)->state_flags() & state_dirty), tabs[i]->is_dirty());
            EXPECT_EQ(i == strip.get_selected_tab(), tabs[i] == shown);
        }
        EXPECT_THAT(editor.sheets().get_sheets_in_group_by_mru(group), testing::UnorderedElementsAreArray(tabs));
        EXPECT_TRUE(shown || tabs.empty());
        EXPECT_EQ(pane_container_control::around(&strip)->get_sheet_container()->first_child(),
                  shown ? shown->get_content() : nullptr);
    }
}

class SheetList : public desktop_test
{
protected:
    static void open_all(editor_fixture& f, const std::string& names)
    {
        for (char name : names)
            f.open({ name }, "text");
    }

    // A tab is held where the pointer is when the drag begins.
    static void drag_tab(editor_fixture& f, point from, point to)
    {
        f.shown.press(from);
        for (point on_the_way : { from + point{ 4, 0 }, to, to })
            f.shown.move_mouse(on_the_way);
        f.shown.release(to);
    }

    static point tab(editor_fixture& f, int group, int index)
    {
        f.editor->update_layout();
        return middle_of(f.editor->sheets().get_group_tabset(group)->get_tab(index)->get_content());
    }
};

TEST_F(SheetList, ShowsTheLastUsedTabOrTheNeighbourAfterARemoval)
{
    editor_fixture f;
    sheet_list& list = f.editor->sheets();
    open_all(f, "abcde");
    for (int index : { 0, 3 })
        list.select_sheet(0, index);

    // What a chooser passes over does not count as used.
    list.freeze_stack(true);
    for (int index : { 1, 2, 3 })
        list.select_sheet(0, index);
    list.freeze_stack(false);

    list.remove_sheet(list.get_selected_sheet(false), remove_sheet_show_last_used);
    EXPECT_EQ(f.tabs(), "[a] b c e");
    list.remove_sheet(list.get_selected_sheet(false), 0);
    EXPECT_EQ(f.tabs(), "[b] c e");
    list.select_sheet(0, 2);
    list.remove_sheet(list.get_selected_sheet(false), 0);
    EXPECT_EQ(f.tabs(), "b [c]");
    f.shown.type("!");
    EXPECT_EQ(f.marked(), "!|text");
}

TEST_F(SheetList, DropsAPreviewUnlessItIsTypedIn)
{
    editor_fixture f;
    f.open("a");
    f.open("b", "", TRANSIENT);
    f.open("c", "", TRANSIENT);
    EXPECT_EQ(f.tabs(), "a [(c)]");
    f.editor->select_by_index(0);
    EXPECT_EQ(f.tabs(), "[a]");

    f.open("d", "", TRANSIENT);
    f.shown.type("typed");
    EXPECT_EQ(f.tabs(), "a [d*]");

    // One that is passed over before it has been read never comes.
    f.editor->open_file(f.files.write("g", "text"), FileEncoding::Undefined, -1, TRANSIENT);
    f.editor->select_by_index(0);
    f.open("a");
    EXPECT_THAT(f.tabs(), testing::StartsWith("[a] d*"));
    expect_screen_in_step(*f.editor);
}

TEST_F(SheetList, TellsNamesakesApartByTheirFolders)
{
    editor_fixture f;
    const SP<text_sheet> first = f.open("src/main.c");
    f.editor->clone_file();
    EXPECT_EQ(first->get_name_disambiguator(), "");
    EXPECT_EQ(f.open("test/main.c")->get_name_disambiguator(), "test");
    EXPECT_EQ(first->get_name_disambiguator(), "src");
    f.editor->close_file();
    EXPECT_EQ(first->get_name_disambiguator(), "");
}

TEST_F(SheetList, TabsAreClickedAndDraggedWithinAndBetweenGroups)
{
    editor_fixture f;
    f.editor->set_layout(columns(2));
    open_all(f, "abc");
    f.shown.click(tab(f, 0, 0));
    f.shown.type("!");
    EXPECT_EQ(f.tabs(), "[a*] b c | ");

    drag_tab(f, tab(f, 0, 0), tab(f, 0, 2));
    EXPECT_EQ(f.tabs(), "b c [a*] | ");
    expect_screen_in_step(*f.editor);

    drag_tab(f, tab(f, 0, 2), middle_of(f.editor->sheets().get_group_tabset(1)));
    f.shown.type("?");
    EXPECT_EQ(f.tabs(), "b [c] | [a*]");
    EXPECT_EQ(f.marked(), "!?|text");
    expect_screen_in_step(*f.editor);

    f.shown.click(tab(f, 0, 0), px_button_t::middle);
    f.shown.click(tab(f, 0, 0), px_button_t::middle);
    EXPECT_EQ(f.tabs(), " | [a*]");
    f.shown.click({ 100, 200 });
    EXPECT_EQ(f.editor->selected_group(), 0);
}

TEST_F(SheetList, OpenFilesFollowTheTabsAndKeepTheKeysWhileTheyAreWalked)
{
    editor_fixture f;
    f.editor->display().show(&window_settings::show_open_files, true);
    open_all(f, "ab");
    f.editor->set_layout(columns(2));
    f.editor->focus_group(1);
    open_all(f, "c");

    tree_control& tree = f.editor->get_side_bar().tree();
    f.editor->update_layout();
    ASSERT_EQ(tree.get_num_rows(), 5);
    std::vector<std::string> rows;
    for (int row = 0; row < tree.get_num_rows(); ++row)
        rows.push_back(text_of(tree.get_row_control(row)->get_content()));
    EXPECT_THAT(rows, testing::ElementsAre("GROUP 1", "a", "b", "GROUP 2", "c"));
    EXPECT_EQ(tree.get_selected_row(), 4);

    f.shown.click(middle_of(tree.get_row_control(1)));
    EXPECT_EQ(f.tabs(), "[a] b | [c]");
    EXPECT_TRUE(f.editor->get_sheet_by_index(0)->get_view_control()->has_input_focus());

    tree.acquire_input_focus();
    f.shown.key("down");
    EXPECT_EQ(f.tabs(), "a [b] | [c]");
    f.shown.key("down");
    EXPECT_EQ(f.editor->selected_group(), 1);
    EXPECT_TRUE(tree.has_input_focus());
}

TEST_F(SheetList, NoSeriesOfChangesLosesATabOrPutsTheScreenOutOfStep)
{
    editor_fixture f;
    sheet_list& list = f.editor->sheets();
    f.editor->display().show(&window_settings::show_open_files, true);
    random_input random;
    const auto below = [&](int limit) { return int(random.below(limit)); };

    std::vector<SP<sheet>> unsaved;
    for (int step = 0; step < 200 && !HasFailure(); ++step)
    {
        const int group = below(4) - 1, index = below(4);
        switch (below(9))
        {
        case 0: f.editor->new_file(""); break;
        case 1: f.editor->new_transient_file(""); break;
        case 2: f.editor->set_layout(columns(1 + below(3))); break;
        case 3: list.select_sheet(group, index); break;
        case 4: list.focus_group(group); break;
        case 5: list.move_sheet(below(3), below(3), group, index, false); break;
        case 6: f.editor->move_sheet_to_group(group); break;
        case 7:
            if (const SP<sheet> removed = list.get_sheet_by_index(group, index))
            {
                std::erase(unsaved, removed);
                list.remove_sheet(removed, unsigned(below(4)));
            }
            break;
        case 8:
            if (sheet* const shown = list.get_selected_sheet(true))
            {
                f.shown.type("x");
                unsaved.push_back(shown);
            }
            break;
        }
        expect_screen_in_step(*f.editor);
        for (const SP<sheet>& kept : unsaved)
            EXPECT_TRUE(kept->is_dirty() && std::ranges::count(list.get_sheets(), kept.get()) == 1) << step;
    }
}

TEST_F(SheetList, SplittersMoveTheirLineAndLeaveRoomOnBothSides)
{
    editor_fixture f;
    f.editor->set_layout(columns(2));
    f.shown.drag({ 400, 200 }, { 200, 200 });
    EXPECT_DOUBLE_EQ(f.editor->get_layout().cols[1], 0.25);
    f.shown.drag({ 200, 200 }, { 799, 200 });
    f.editor->update_layout();
    EXPECT_EQ(f.editor->current_pane()->bounds().x2, 750);
}

TEST(GridLayout, TakesOnlyALayoutWhoseCellsNameItsLines)
{
    const value good = parsed("{'cols': [0.0, 0.5, 1.0], 'rows': [0.0, 1.0], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    grid_layout layout;
    ASSERT_TRUE(layout.read_from_value(good.as_map()));

    const log_capture log;
    for (const char* bad : {
             "{'cols': [0, 1], 'rows': [0, 1]}",
             "{'cols': [0, 1], 'rows': [0, 1], 'cells': []}",
             "{'cols': [0, 'a'], 'rows': [0, 1], 'cells': [[0, 0, 1, 1]]}",
             "{'cols': [0, 1], 'rows': [0, 1], 'cells': [[0, -1, 1, 1]]}",
             "{'cols': [0, 1], 'rows': [0, 0.5, 1], 'cells': [[0, 0, 2, 1]]}",
         })
        EXPECT_FALSE(layout.read_from_value(parsed(bad).as_map())) << bad;
    EXPECT_THAT(log.text(), testing::HasSubstr("invalid cell: "));

    value_map written;
    layout.write_to_value(&written);
    EXPECT_EQ(value(written), good);
}

} // namespace
