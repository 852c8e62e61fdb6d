#include "tests/support/control_window.h"
#include "tests/support/random_input.h"
#include "tests/ui/table/test_rows.h"
#include "ui/control/size_change.h"
#include "ui/table/tree_control.h"
#include "ui/table/tree_row.h"
#include "ui/widgets/key_frame_animation.h"
#include "ui/widgets/scroll_area_control.h"

namespace
{

constexpr double row_height = 20;

// A list or a tree in a window that has room for five rows.
class list_test : public desktop_test, protected table_control_handler
{
protected:
    void show(SP<table_control> list)
    {
        table = list;
        table->handler = this;
        area = new scroll_area_control(table, table.get());
        area->smooth_scrolling = false;
        root->add_child(area);
        area->set_bounds({ 0, 0, 200, 5 * row_height });
        shown.emplace(root, point{ 200, 5 * row_height });
        table->acquire_input_focus();
        root->update_layout();
    }

    void TearDown() override
    {
        shown.reset();
        desktop_test::TearDown();
    }

    // In the window.
    point at(int row) { return { 100, (row + 0.5) * row_height - area->get_position(true).y }; }
    std::string selection() const { return testing::PrintToString(table->get_selection()); }

    // Each row in view has its own control, selected or not, in its place or on its way there.
    void expect_rows_in_place()
    {
        root->update_layout();
        const int first = int(area->get_position(true).y / row_height);
        for (int row = first; row < std::min(first + 6, table->get_num_rows()); ++row)
        {
            const table_row* shown_row = table->get_row_control(row);
            ASSERT_TRUE(shown_row) << row;
            ASSERT_EQ(name_of(shown_row->get_content()), source->rows.at(table->translate_row(row)));
            ASSERT_EQ(shown_row->is_selected(), table->is_selected(row)) << row;
            const rect place = destination_bounds(shown_row);
            ASSERT_NEAR(place.y1, row * row_height, 1e-6) << row;
            ASSERT_EQ(place.x1, 0) << row;
        }
    }

    void expect_all_settled()
    {
        EXPECT_TRUE(shown->finish_animations());
        drain_main_queue();
        expect_rows_in_place();
        for (const SP<control>& child : table->children())
            EXPECT_GE(table->row_for_control(static_cast<table_row*>(child.get())), 0);
    }

    bool can_select_row(int row) override { return !refused.contains(row); }
    void on_row_selected(int row) override { note("selected " + std::to_string(row)); }
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override
    {
        note((event->action == px_button_action_t::released ? "released " : "pressed ") + std::to_string(row));
        return false;
    }
    void note(const std::string& what)
    {
        heard.push_back(what);
        if (on_heard)
            on_heard(what);
    }

    std::unique_ptr<outline_source> source;
    const SP<control> root = new control;
    SP<scroll_area_control> area;
    SP<table_control> table;
    std::optional<control_window> shown;
    index_set refused;
    std::vector<std::string> heard;
    std::function<void(const std::string&)> on_heard;
};

class Table : public list_test
{
protected:
    void show_rows(int count)
    {
        source = std::make_unique<outline_source>(count);
        show(new table_control(source.get(), nullptr, nullptr));
    }
};

TEST_F(Table, MakesControlsOnlyForRowsThatComeIntoView)
{
    show_rows(100'000);
    EXPECT_EQ(table->calculate_size().preferred, point({ 52, 100'000 * row_height }));
    area->scroll_to({ 0, 50'000 * row_height }, false, true);
    expect_rows_in_place();
    EXPECT_EQ(table->children().size(), 6u);

    source->controls_made = 0;
    area->scroll_by({ 0, row_height }, false);
    table->select_row(50'002, 0);
    source->insert(10, "x y", true);
    expect_rows_in_place();
    EXPECT_EQ(source->controls_made, 1);
    EXPECT_EQ(area->get_position(true).y, 50'003 * row_height);
    EXPECT_EQ(selection(), "[(50004,50005)]");
}

TEST_F(Table, KeysMoveTheSelectionPastRefusedRows)
{
    show_rows(20);
    refused.add(1, 3);
    refused.add(18, 20);
    const struct
    {
        const char* command;
        int selected;
        int top_row;
    } steps[] = {
        { "move {'by': 'lines', 'forward': false}", -1, 0 },
        { "move {'by': 'lines', 'forward': true}", 0, 0 },
        { "move {'by': 'lines', 'forward': true}", 3, 0 },
        { "move {'by': 'pages', 'forward': true}", 8, 5 },
        { "move_to {'to': 'eof'}", 17, 13 },
        { "move {'by': 'lines', 'forward': true}", 17, 13 },
        { "move {'by': 'pages', 'forward': false}", 12, 8 },
        { "move_to {'to': 'hardbol'}", 0, 0 },
    };
    for (const auto& step : steps)
    {
        EXPECT_TRUE(shown->run(step.command));
        EXPECT_EQ(table->get_selected_row(), step.selected) << step.command;
        EXPECT_EQ(area->get_position(true).y, step.top_row * row_height) << step.command;
    }
    EXPECT_FALSE(shown->run("move {'by': 'words', 'forward': true}"));
    EXPECT_FALSE(shown->run("move {'by': 'lines'}"));
}

TEST_F(Table, ClicksSelectExtendAndToggle)
{
    show_rows(5);
    const struct
    {
        int row;
        uint32_t modifiers;
        const char* selection;
        px_button_t button = px_button_t::left;
    } steps[] = {
        { 1, px_modifier_shift, "[]" },
        { 2, 0, "[(2,3)]" },
        { 4, px_modifier_shift, "[(2,5)]" },
        { 0, px_modifier_shift, "[(0,3)]" },
        { 1, px_modifier_control, "[(0,1), (2,3)]" },
        { 2, 0, "[(0,1), (2,3)]", px_button_t::right },
        { 3, 0, "[(3,4)]", px_button_t::right },
    };
    for (const auto& step : steps)
    {
        heard.clear();
        shown->click(at(step.row), step.button, 1, step.modifiers);
        EXPECT_EQ(selection(), step.selection) << step.row;
        expect_rows_in_place();
    }
    EXPECT_EQ(joined(heard), "selected 3 pressed 3 released 3");
}

TEST_F(Table, KeysReachTheFocusAlsoWhileARowIsPressed)
{
    show_rows(5);
    shown->bind_keys("[{'keys': ['down'], 'command': 'move', 'args': {'by': 'lines', 'forward': true}}]");
    shown->press(at(1));
    shown->key("down");
    EXPECT_EQ(selection(), "[(2,3)]");
    shown->release(at(1));
    EXPECT_EQ(selection(), "[(2,3)]");
}

TEST_F(Table, ErasingRowsRenumbersTheSelection)
{
    show_rows(10);
    table->select_row(5, 0);
    table->select_row(3, select_flag_extend);
    source->erase(1, 1);
    EXPECT_EQ(selection(), "[(2,5)]");
    EXPECT_EQ(table->get_selected_row(), 2);
    source->erase(0, 9);
    EXPECT_EQ(table->get_selected_row(), -1);
}

TEST_F(Table, AnimatesChangesUnlessToldNotTo)
{
    show_rows(4);
    table->animate_updates = false;
    source->insert(1, "x", true);
    source->erase(3, 1, true);
    EXPECT_FALSE((*shown)->is_animating());

    table->animate_updates = true;
    const SP<table_row> leaving = table->get_row_control(2);
    source->erase(2, 1, true);
    source->insert(1, "y", true);
    EXPECT_EQ(leaving->parent(), table.get());
    EXPECT_EQ(table->get_row_control(1)->bounds().x1, table->bounds().width());
    expect_all_settled();
}

TEST_F(Table, DraggingARowMovesIt)
{
    const struct
    {
        const char* name;
        std::function<void()> meanwhile;
        const char* rows;
    } cases[] = {
        { "nothing", [] {}, "0 2 3 1 4" },
        { "escape", [&] { shown->key("escape"); }, "0 1 2 3 4" },
        { "a row comes above it", [&] { source->insert(1, "x", true); }, "0 x 2 3 1 4" },
        { "a row goes above it", [&] { source->erase(0, 1, true); }, "2 3 1 4" },
        { "it is updated", [&] { source->report_rows_updated(0, 5); }, "0 2 3 1 4" },
        { "it goes", [&] { source->erase(1, 1, true); }, "0 2 3 4" },
    };
    show_rows(0);
    for (const auto& c : cases)
    {
        source->erase(0, source->get_num_rows());
        source->insert(0, "0 1 2 3 4");
        expect_rows_in_place();
        shown->press(at(1));
        shown->move_mouse(at(3));
        EXPECT_EQ(destination_bounds(table->get_row_control(2)).y1, row_height);
        c.meanwhile();
        shown->release(at(3));
        EXPECT_EQ(joined(source->rows), c.rows) << c.name;
        const auto dragged = std::ranges::find(source->rows, "1");
        EXPECT_EQ(table->get_selected_row(), dragged == source->rows.end() ? -1 : dragged - source->rows.begin());
        expect_all_settled();
    }
}

// As when the theme changes the font, or a document its name.
TEST_F(Table, FollowsTheSizeOfWhatItsRowsShow)
{
    show_rows(4);
    auto* const first = static_cast<outline_source::item*>(table->get_row_control(0)->get_content());
    for (const point size : { point{ 150, 18 }, { 150, 28 }, { 40, 28 } })
    {
        first->size = size;
        report_size_change(first);
        EXPECT_EQ(table->calculate_size().preferred, point({ std::max(size.x, 50.0) + 2, 4 * (size.y + 2) }));
    }
    root->update_layout();
    EXPECT_EQ(table->get_row_control(3)->bounds().y1, 90);
}

TEST_F(Table, SurvivesAHandlerThatDeletesSourceOrList)
{
    for (const char* moment : { "selected 1", "pressed 1", "released 1" })
        for (const bool with_list : { false, true })
        {
            show_rows(5);
            source->insert(3, "x", true);
            on_heard = [&](const std::string& what) {
                if (what != moment)
                    return;
                if (with_list)
                {
                    root->remove_child(area.get());
                    area.reset();
                    table.reset();
                }
                source.reset();
            };
            heard.clear();
            shown->click(at(1));
            EXPECT_EQ(heard.back(), moment);
            EXPECT_TRUE(shown->finish_animations());
            EXPECT_TRUE(with_list || table->children().empty());
            root->remove_child(area.get());
        }
}

class Tree : public list_test
{
protected:
    void show_tree(const std::string& rows)
    {
        source = std::make_unique<outline_source>(rows);
        show(tree = new tree_control(source.get(), nullptr));
    }

    tree_control* tree;
};

TEST_F(Tree, KeysOpenCloseAndClimb)
{
    show_tree("a .b ..c .d e");
    const char *left = "move {'by': 'characters', 'forward': false}",
               *right = "move {'by': 'characters', 'forward': true}";
    tree->select_row(0, 0);
    shown->run(right);
    EXPECT_EQ(names_of(tree->source()), "a .b .d e");
    tree->select_row(2, select_flags_go_to);
    shown->run(left);
    shown->run(left);
    EXPECT_EQ(names_of(tree->source()), "a e");
    EXPECT_EQ(joined(heard), "selected 0 selected 3 selected 0");

    tree->expand_parents_for_source_row(2, true);
    EXPECT_EQ(tree->map_source_row_to_local(2), 2);
    EXPECT_EQ(tree->calculate_drag_parent_row(0), -1);
    EXPECT_EQ(tree->calculate_drag_parent_row(2), 1);
    EXPECT_EQ(tree->calculate_drag_parent_row(4), 0);
    expect_all_settled();
}

TEST_F(Tree, ButtonsFollowTheirRowsAndToggleThem)
{
    show_tree("a .b ..c d");
    const auto button = [&](int row) {
        return dynamic_cast<disclosure_button_control*>(tree->get_row_control(row)->children().back().get());
    };
    EXPECT_FALSE(button(1));
    source->insert(4, ".e");
    ASSERT_TRUE(button(1));

    button(0)->click(px_modifier_alt);
    EXPECT_EQ(names_of(tree->source()), "a .b ..c d");
    button(1)->click(0);
    EXPECT_EQ(names_of(tree->source()), "a .b d");
    EXPECT_EQ(button(0)->state_flags(), state_expanded);
    EXPECT_EQ(button(1)->state_flags(), 0u);

    const auto indent = [&](int row) {
        root->update_layout();
        return tree->get_row_control(row)->get_content()->bounds().x1;
    };
    tree->set_indent_offset(10);
    EXPECT_EQ(indent(1), 1 + 10 + 8);
    tree->set_indent_top_level(false);
    EXPECT_EQ(indent(0), 1);
    EXPECT_EQ(indent(1), 1 + 10);
    button(0)->click(0);
    EXPECT_TRUE(tree->is_expanded(0));
}

TEST_F(Tree, AnOpenRowIsDraggedPastItsOwnChildren)
{
    show_tree("a .x b .y c");
    tree->expand_row(0, false);
    expect_rows_in_place();
    shown->drag(at(0), at(2));
    EXPECT_EQ(joined(source->rows), "b .y a .x c");
    EXPECT_EQ(source->last_move, std::vector({ 0, 2, -1 }));
    EXPECT_EQ(names_of(tree->source()), "b a c");
    EXPECT_EQ(selection(), "[(1,2)]");
    expect_all_settled();
}

TEST_F(Tree, StaysTrueToItsSourceWhateverHappensAtOnce)
{
    show_tree("a .b ..c .d e");
    random_input random;
    int names = 0;
    const auto change_source = [&] {
        const int row = int(random.below(source->rows.size() + 1));
        const bool exists = row < source->get_num_rows();
        const std::string dots(exists ? source->get_row_indentation_level(row) : 0, '.');
        const std::string name = "n" + std::to_string(++names);
        if (exists && random.one_in(4))
            source->report_rows_updated(row, 1);
        else if (exists && random.below(60) < source->rows.size())
            source->erase(row, 1 + source->get_row_num_children(row), random.one_in(2));
        else
            source->insert(row, dots + name + (random.one_in(2) ? "" : " ." + dots + name + "a ." + dots + name + "b"),
                           random.one_in(2));
    };

    while (random.has_time() && !HasFailure())
    {
        const int row = int(random.below(tree->get_num_rows() + 1));
        switch (random.below(8))
        {
        case 0: tree->toggle_expanded_for_row(row, random.one_in(2)); break;
        case 1: tree->recurse_toggle_expanded_for_row(row); break;
        case 2: tree->select_row(row, random.one_in(2) ? select_flag_extend : select_flags_go_to); break;
        case 3: area->scroll_to({ 0, row * row_height - 7 }, false, true); break;
        case 4:
            tree->begin_drag(row, {});
            tree->update_drag({ 0, double(random.below(100)) - 50 });
            change_source();
            tree->cancel_drag();
            break;
        case 5: drain_main_queue(); break;
        default:
            source->report_begin_update();
            for (size_t n = random.below(4); n > 0; --n)
                change_source();
            source->report_end_update();
        }
        static_cast<expandable_table_data_source&>(tree->source()).validate();
        ASSERT_EQ(tree->get_selection().count_below(tree->get_num_rows()), tree->get_selection().size());
        expect_rows_in_place();
    }
    expect_all_settled();
}

} // namespace
