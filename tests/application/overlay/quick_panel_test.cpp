#include "application/overlay/filter_window_state.h"
#include "application/overlay/quick_panel_overlay.h"
#include "application/overlay/quick_panel_source.h"
#include "application/pane/grid_layout.h"
#include "tests/application/overlay/overlay_fixture.h"
#include "ui/table/table_row.h"

using testing::ElementsAre;

namespace
{

class QuickPanel : public desktop_test
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        f.emplace();
        f->open("a.txt", "text");
    }

    void TearDown() override
    {
        f.reset();
        desktop_test::TearDown();
    }

    void show(const std::vector<std::string>& items, int selected = -1, quick_panel_source::line_table lines = {})
    {
        auto arena = std::make_unique<memory_arena>(4096);
        std::vector<filter_entry> entries;
        for (const std::string& item : items)
            entries.push_back(make_filter_entry(item, arena.get(), true));

        auto* panel = static_cast<quick_panel_overlay*>(f->editor->lookup_overlay("quick_panel"));
        panel->init(nullptr,
                    std::make_unique<quick_panel_source>(entries, std::move(arena), quick_panel_class, lines, false),
                    &state, f->services.loader(), selected, lines.empty(), false,
                    [this](int index) { answers.push_back(index); });
        f->editor->show_overlay(panel, {});
        f->editor->update_layout();
    }

    table_control& list() { return *find_control<table_control>(f->overlay()); }

    const std::vector<std::string> fruit = { "apple", "banana", "cherry", "blueberry" };
    filter_window_state state;
    std::vector<int> answers;
    std::optional<overlay_fixture> f;
};

TEST_F(QuickPanel, AnswersOnceWithTheIndexOfTheItem)
{
    struct
    {
        int selected;
        const char* typed;
        std::vector<const char*> keys;
        int answer;
    } cases[] = {
        { -1, "", { "enter" }, 0 },
        { 2, "", { "keypad_enter" }, 2 },
        { 99, "", { "enter" }, 0 },
        { -1, "", { "down", "down", "enter" }, 1 },
        { 1, "", { "up", "up", "enter" }, 0 },
        { 0, "", { "pagedown", "enter" }, 3 },
        { 0, "BL ue", { "enter" }, 3 },
        { 0, "zz", { "enter", "escape" }, -1 }, // without rows Enter does nothing
        { 2, "", { "escape" }, -1 },
        { 2, "", { "ctrl+p", "escape" }, -1 }, // another overlay takes its place
    };
    for (const auto& c : cases)
    {
        answers.clear();
        show(fruit, c.selected);
        f->shown.type(c.typed);
        for (const char* key : c.keys)
            f->shown.key(key);
        drain_main_queue();

        EXPECT_THAT(answers, ElementsAre(c.answer)) << &c - cases;
        EXPECT_FALSE(f->overlay());
        EXPECT_TRUE(f->text_has_focus());
    }
    EXPECT_EQ(f->marked(), "|text");
}

TEST_F(QuickPanel, OffersFirstWhatWasChosenForTheSameLetters)
{
    show(fruit);
    f->shown.type("b");
    f->keys({ "down", "enter" });

    show(fruit);
    f->shown.type("b");
    EXPECT_THAT(f->rows(), ElementsAre("banana", "[blueberry]"));
    f->shown.key("backspace");
    EXPECT_THAT(f->rows(), ElementsAre("[apple]", "banana", "cherry", "blueberry"));
}

TEST_F(QuickPanel, AClickChoosesWhenItIsReleased)
{
    show(fruit, 2);
    const rect row = list().get_row_control(2)->window_space_bounds();
    const point inside = { row.x1 + 30, row.y1 + 8 };

    // A press that is let go elsewhere chooses nothing, and the keys stay in the field.
    f->shown.press(inside);
    f->shown.release({ inside.x, 1 });
    f->shown.type("y");
    f->shown.key("backspace");
    EXPECT_EQ(f->rows()[0], "[apple]");
    EXPECT_THAT(answers, ElementsAre());

    f->shown.click(inside);
    EXPECT_THAT(answers, ElementsAre(2));
}

TEST_F(QuickPanel, KeepsTheMouseFromWhatLiesBehindIt)
{
    const SP<TextBufferView> behind = f->open("long", std::string(200, '\n'))->get_view();
    for (const bool has_sheet : { true, false })
    {
        if (!has_sheet)
            f->editor->close_all();
        show(fruit);
        const rect inside = f->overlay()->get_filter_window()->window_space_bounds();
        for (const point at : { point{ inside.x1, inside.y1 }, { inside.x2, inside.y2 } })
        {
            f->shown.click(at);
            f->shown.scroll(at, { 0, 3 });
            drain_main_queue();
            ASSERT_TRUE(f->overlay()) << at << has_sheet;
            EXPECT_EQ(behind->translation(), point{});
        }
        f->shown.type("b");
        EXPECT_EQ(f->rows()[0], "[banana]");
        f->shown.key("escape");
    }
}

TEST_F(QuickPanel, LeavesTheRestOfADoubleClickToNobody)
{
    f->open("lines", std::string(30, '\n'));
    show(fruit, 2);
    const rect row = list().get_row_control(2)->window_space_bounds();
    const point at = px_window_position(f->shown->px_window()) + point{ row.x1 + 30, row.y1 + 8 };
    xdotool("mousemove " + std::to_string(int(at.x)) + " " + std::to_string(int(at.y)) +
            " click --repeat 2 --delay 100 1");
    ASSERT_TRUE(run_until([&] { return !f->overlay(); }));
    EXPECT_THAT(answers, ElementsAre(2));
    EXPECT_EQ(f->editor->get_selected_sheet(true)->get_view()->selectionSet(), SelectionSet({ 0, 0 }));
}

TEST_F(QuickPanel, EndsWhenItsFocusItsGroupOrItsWindowGoes)
{
    show(fruit);
    f->shown.click({ 400, 450 });
    ASSERT_TRUE(run_until([&] { return !f->overlay(); }));
    EXPECT_THAT(answers, ElementsAre(-1));

    f->shown.run("set_layout {'cols': [0.0, 0.5, 1.0], 'rows': [0.0, 1.0], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}");
    f->editor->focus_group(1);
    show(fruit);
    f->editor->set_layout(grid_layout());
    EXPECT_THAT(answers, ElementsAre(-1, -1));

    show(fruit);
    f.reset();
    EXPECT_THAT(answers, ElementsAre(-1, -1, -1));
}

TEST_F(QuickPanel, LeavesAGroupThatIsTooLowForIt)
{
    f->shown.run("set_layout {'cols': [0.0, 1.0], 'rows': [0.0, 0.33, 0.66, 1.0], "
                 "'cells': [[0, 0, 1, 1], [0, 1, 1, 2], [0, 2, 1, 3]]}");
    for (int group = 0; group < 3; ++group)
    {
        f->editor->focus_group(group);
        answers.clear();
        show({ "one", "two", "three", "four", "five", "six" });
        EXPECT_EQ(f->shown.picture(), f->shown.repainted_picture()) << group;
        f->shown.picture().save("low_group_" + std::to_string(group));
        const rect row = list().get_row_control(3)->clipped_window_space_bounds();
        EXPECT_EQ(row.height(), list().get_row_height()) << group;

        const rect inside = f->overlay()->get_filter_window()->window_space_bounds();
        f->shown.click({ inside.x2, inside.y2 }); // over another group
        drain_main_queue();
        ASSERT_TRUE(f->overlay()) << group;
        f->shown.click({ row.x1 + 30, row.y1 + 8 });
        EXPECT_THAT(answers, ElementsAre(3)) << group;
    }
    f->editor->focus_group(0);
    EXPECT_EQ(f->shown.picture(), f->shown.repainted_picture());
}

TEST_F(QuickPanel, IsAsHighAsItsRowsAndShowsTheSelectedOne)
{
    std::vector<std::string> many;
    for (int i = 0; i < 1000; ++i)
        many.push_back("item " + std::to_string(i));
    show(many, 700, { std::vector<const_substring>(many.size(), "a second line") });

    const rect pane = f->editor->current_pane()->bounds();
    EXPECT_EQ(f->overlay()->bounds().width(), 600);
    EXPECT_LE(f->overlay()->bounds().height(), pane.height() * 0.8);
    EXPECT_EQ(std::fmod(list().parent()->bounds().height(), list().get_row_height()), 0) << "ends within a row";
    const table_row* row = list().get_row_control(700);
    ASSERT_TRUE(row);
    EXPECT_EQ(row->clipped_window_space_bounds(), row->window_space_bounds());
    f->shown.picture().save("quick_panel");

    f->shown.type("99");
    f->editor->update_layout();
    EXPECT_TRUE(list().get_row_control(0));
    f->shown.type("9");
    f->editor->update_layout();
    EXPECT_EQ(list().clipped_window_space_bounds().height(), list().get_row_height());
    EXPECT_EQ(f->shown.picture(), f->shown.repainted_picture());

    f->shown.key("escape");
    show({ std::string(400, 'w') });
    EXPECT_EQ(f->overlay()->bounds().width(), pane.width());
}

} // namespace
