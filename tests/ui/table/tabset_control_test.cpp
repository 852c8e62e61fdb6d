#include "ui/table/tabset_control.h"

#include "tests/support/control_window.h"
#include "tests/ui/table/test_rows.h"
#include "ui/widgets/key_frame_animation.h"

namespace
{

struct dragged_name : drag_data
{
    explicit dragged_name(std::string name) : name(std::move(name)) {}
    bool extract(const_substring, void**) override { return false; }
    std::string name;
};

std::string name_in(drag_data* payload)
{
    return static_cast<dragged_name*>(payload)->name;
}

struct tab_source : outline_source
{
    using outline_source::outline_source;

    std::unique_ptr<drag_data> drag_copy_row(int row) override { return std::make_unique<dragged_name>(rows.at(row)); }
    SP<control> preview_drag(drag_data* data) override { return new item(name_in(data)); }
    void drag_insert_row(int row, drag_data* data) override { insert(row, name_in(data)); }
    void drag_erase_row(int row) override { erase(row, 1); }
};

// Tabs of 100 by 28 at the top of a window of their own.
struct strip : tabset_control::handler
{
    strip(const std::string& rows, point screen_position)
        : source(new tab_source(rows)), tabs(new tabset_control(source.get())), shown(root, { 500, 100 })
    {
        px_set_window_position(shown->px_window(), screen_position, false);
        settle();
        root->add_child(tabs);
        tabs->set_bounds({ 0, 0, 500, 28 });
        tabs->set_tab_width(100);
        tabs->set_tab_overlap(0);
        tabs->set_handler(this);
        root->update_layout();
    }

    // The names from the left, the selected one with a star. Each must stand in its place, or be on its way there.
    std::string names() const
    {
        std::vector<std::string> all;
        for (int i = 0; const tab_control* tab = tabs->get_tab(i); ++i)
        {
            EXPECT_NEAR(destination_bounds(tab).x1, i * 100, 1e-6);
            EXPECT_EQ(bool(tab->state_flags() & state_selected), i == tabs->get_selected_tab());
            all.push_back(name_of(tab->get_content()) + (i == tabs->get_selected_tab() ? "*" : ""));
        }
        return joined(all);
    }

    point origin() const { return px_window_position(shown->px_window()); }
    std::string take_heard() { return joined(std::exchange(heard, {})); }

    void on_tab_selected(int index) override { heard.push_back("selected " + std::to_string(index)); }
    void on_tab_close(int index) override { source->erase(index, 1, true); }
    void on_tab_menu(point p, int index) override { heard.push_back(testing::PrintToString(std::pair(p, index))); }
    void on_new_tab() override { heard.push_back("new"); }
    void on_tab_air_dropped(point p, drag_data* payload) override
    {
        heard = { name_in(payload), "at", testing::PrintToString(p - origin()) };
    }

    std::unique_ptr<tab_source> source;
    const SP<control> root = new control;
    SP<tabset_control> tabs;
    std::vector<std::string> heard;
    control_window shown;
};

point tab(int index)
{
    return { index * 100 + 20.0, 10 };
}

constexpr point nudge = { 4, 0 }; // starts a drag

using Tabs = desktop_test;

TEST_F(Tabs, AnswerTheMouse)
{
    strip s("a b c", { 50, 100 });
    s.shown.click(tab(2));
    s.shown.drag(tab(2), tab(2) + point{ 3, 0 });
    s.shown.click(tab(1), px_button_t::left, 1, px_modifier_control);
    s.shown.click(tab(4));
    s.shown.click(tab(4), px_button_t::left, 2);
    s.shown.scroll(tab(0), { 0, 1 });
    s.tabs->set_mouse_wheel_switch(true);
    s.shown.scroll(tab(0), { 0, 1 });
    s.shown.scroll(tab(0), { 0, -1 });
    EXPECT_EQ(s.take_heard(), "selected 2 selected 2 new selected 0 selected 2");

    s.shown.bind_mouse("[{'button': 'button2', 'count': 1, 'press_command': 'context_menu'}]");
    s.shown.click(tab(1), px_button_t::right);
    EXPECT_EQ(s.take_heard(), "(120,10, 1)");

    s.shown.press(tab(0), px_button_t::middle);
    EXPECT_EQ(s.names(), "a b c*");
    s.shown.release(tab(0), px_button_t::middle);
    EXPECT_EQ(s.names(), "b c*");
    s.tabs->get_tab(1)->get_close_button()->click(0);
    s.source->insert(0, "x", true);
    EXPECT_EQ(s.names(), "x b");

    EXPECT_TRUE(s.shown.finish_animations());
    drain_main_queue();
    EXPECT_EQ(s.tabs->children().size(), 2u);
    EXPECT_EQ(s.tabs->get_tab(0)->bounds(), rect({ 0, 0, 100, 28 }));
}

TEST_F(Tabs, ADoubleClickThatClosesTheLastMakesNoNewOne)
{
    strip s("a b", { 50, 100 });
    s.shown.click(tab(4)); // some time before
    s.tabs->get_tab(1)->get_close_button()->click(0);
    EXPECT_TRUE(s.shown.finish_animations());
    s.shown.click(tab(1), px_button_t::left, 2);
    EXPECT_EQ(s.take_heard(), "");
    s.shown.click(tab(1));
    s.shown.click(tab(1), px_button_t::left, 2);
    EXPECT_EQ(s.take_heard(), "new");
}

TEST_F(Tabs, TooManyOfThemStandAroundTheSelectedOne)
{
    strip s("a b c d e f g h i j", { 50, 100 });
    s.tabs->set_tab_min_width(100);
    s.root->update_layout();
    const std::pair<int, int> cases[] = {
        { 0, 0 },   { 3, 300 }, // all in sight
        { 4, 350 },             // with half of the next
        { 5, 350 }, { 2, 50 },  { 9, 400 }, { 8, 300 }, { 0, 0 },
    };
    for (const auto& [selected, x] : cases)
    {
        s.tabs->select_tab(selected, 0);
        EXPECT_EQ(destination_bounds(s.tabs->get_tab(selected)).x1, x) << selected;
    }

    // However many there are, a layout measures none.
    const auto& content = dynamic_cast<const outline_source::item&>(*s.tabs->get_tab(9)->get_content());
    const int times_measured = content.times_measured;
    s.tabs->mark_layout_dirty();
    s.root->update_layout();
    EXPECT_EQ(content.times_measured, times_measured);

    // They stand so after a change of the strip's width too, and when tabs go.
    s.tabs->select_tab(9, 0);
    s.tabs->set_bounds({ 0, 0, 300, 28 });
    s.root->update_layout();
    EXPECT_EQ(destination_bounds(s.tabs->get_tab(9)).x1, 200);
    s.source->erase(0, 8);
    EXPECT_EQ(destination_bounds(s.tabs->get_tab(1)).x1, 100);
}

TEST_F(Tabs, SlideOnlyAsFarAsNoGapPassesBy)
{
    strip s("a b c d e f g h i j k l m n o p q r s t", { 50, 100 });
    s.tabs->set_tab_min_width(100);
    s.root->update_layout();
    for (const auto& [selected, slides] : { std::pair(5, true), { 19, false }, { 13, true }, { 0, false } })
    {
        s.tabs->select_tab(selected, 0);
        const tab_control* const tab = s.tabs->get_tab(selected);
        EXPECT_EQ(tab->bounds() != destination_bounds(tab), slides) << selected;
        ASSERT_TRUE(s.shown.finish_animations());
    }
}

TEST_F(Tabs, ANarrowOneTrimsItsMarginsAndThenHidesItsButton)
{
    const auto one = make_sp<tab_control>(new outline_source::item("a"));
    one->set_content_margin({ 10, 0, 10, 0 });
    one->set_max_margin_trim(4);
    one->get_close_button()->set_content_margin({ 8, 8, 8, 8 });
    const struct
    {
        double width;
        rect content;
        double button_x;
    } cases[] = {
        { 92, { 10, 5, 60, 23 }, 66 },
        { 88, { 8, 5, 58, 23 }, 64 },
        { 46, { 6, 5, 23, 23 }, 24 },
        { 45, { 6, 5, 41, 23 }, 46 },
    };
    for (const auto& c : cases)
    {
        one->set_bounds({ 0, 0, c.width, 28 });
        one->update_layout();
        EXPECT_EQ(one->get_content()->bounds(), c.content) << c.width;
        EXPECT_EQ(one->get_close_button()->bounds().x1, c.button_x) << c.width;
    }
}

TEST_F(Tabs, DraggingOneReordersThem)
{
    const struct
    {
        const char* name;
        std::function<void(strip&)> meanwhile;
        const char* tabs;
    } cases[] = {
        { "nothing", [](strip&) {}, "b c a* d" },
        { "escape", [](strip& s) { s.shown.key("escape"); }, "a* b c d" },
        { "the drag is called off", [](strip& s) { s.shown->end_drag(); }, "a* b c d" },
        { "out and in again",
          [](strip& s) {
              s.shown.move_mouse({ 20, 80 }), s.shown.move_mouse(tab(2));
          },
          "b c a* d" },
        { "a row comes", [](strip& s) { s.source->insert(0, "x", true); }, "x b a* c d" },
        { "a row goes", [](strip& s) { s.source->erase(1, 1, true); }, "c d a*" },
        { "its row goes", [](strip& s) { s.source->erase(0, 1, true); }, "b c d" },
        { "the source goes", [](strip& s) { s.source.reset(); }, "" },
        { "the source is taken away", [](strip& s) { s.tabs->set_source(nullptr), s.source.reset(); }, "" },
    };
    for (const auto& c : cases)
    {
        strip s("a b c d", { 50, 100 });
        s.shown.press(tab(0));
        for (const point p : { tab(0) + nudge, tab(1), tab(2) })
            s.shown.move_mouse(p);
        c.meanwhile(s);
        s.shown.release(tab(2));
        EXPECT_EQ(s.names(), c.tabs) << c.name;
        std::string rows = c.tabs;
        std::erase(rows, '*');
        EXPECT_EQ(s.source ? joined(s.source->rows) : "", rows) << c.name;
        EXPECT_FALSE(s.shown->is_dragging());
    }
}

TEST_F(Tabs, DraggingOneTakesItToAnotherWindowOrOutside)
{
    strip from("a b c", { 50, 100 }), to("x y", { 50, 400 });
    to.tabs->select_tab(0, 0);
    const auto over_there = [&] { return to.origin() - from.origin() + tab(1) + nudge; };

    from.shown.press(tab(0));
    from.shown.move_mouse(tab(0) + nudge);
    from.shown.move_mouse(over_there());
    EXPECT_EQ(from.names(), "b c");
    EXPECT_EQ(to.names(), "x a* y");
    from.shown.release(over_there());
    EXPECT_EQ(joined(from.source->rows), "b c");
    EXPECT_EQ(joined(to.source->rows), "x a y");

    EXPECT_TRUE(from.shown.finish_animations());
    from.shown.press(tab(0));
    from.shown.move_mouse(tab(0) + nudge);
    from.shown.move_mouse(over_there());
    from.shown.move_mouse({ 700, 200 });
    EXPECT_EQ(to.names(), "x a* y");
    px_window_t* const picture = window::get_windows().back()->px_window();
    EXPECT_EQ(px_window_position(picture) - from.origin(), point({ 676, 190 }));
    EXPECT_EQ(px_window_size(picture), point({ 100, 28 }));
    from.shown.release({ 700, 200 });
    EXPECT_EQ(from.take_heard(), "b at 676,190");
    EXPECT_EQ(joined(from.source->rows), "c");
    EXPECT_TRUE(run_until([] { return window::get_windows().size() == 2; }));
}

TEST_F(Tabs, AreNotDroppedIntoAWindowOfAnotherDesktop)
{
    strip from("a b", { 50, 100 }), to("x", { 50, 400 });
    xdotool("getactivewindow set_desktop_for_window 1");
    ASSERT_TRUE(run_until([&] { return !px_is_window_on_current_desktop_space(to.shown->px_window()); }));
    const point over_there = to.origin() - from.origin() + tab(0) + nudge;
    from.shown.press(tab(0));
    from.shown.move_mouse(tab(0) + nudge);
    from.shown.move_mouse(over_there);
    from.shown.release(over_there);
    EXPECT_EQ(joined(to.source->rows), "x");
    EXPECT_EQ(from.take_heard(), "a at 0,300");
}

// Only the desktop shows that the picture's window takes neither the pointer nor the drag away.
TEST_F(Tabs, TheRealMouseCarriesOneAcrossTheDesktop)
{
    strip to("x", { 50, 400 }), from("a b", { 50, 100 });
    const auto move_to = [](point p) {
        xdotool("mousemove " + std::to_string(int(p.x)) + ' ' + std::to_string(int(p.y)));
    };

    move_to(from.origin() + tab(0));
    xdotool("mousedown 1");
    ASSERT_TRUE(run_until([&] { return from.shown->is_dragging(); }));
    move_to(from.origin() + tab(0) + nudge + nudge);
    ASSERT_TRUE(run_until([] { return window::get_windows().size() == 3; }));
    move_to({ 700, 300 });
    EXPECT_TRUE(run_until([&] { return from.tabs->get_num_tabs() == 1; }));
    move_to(to.origin() + tab(1));
    EXPECT_TRUE(run_until([&] { return to.tabs->get_num_tabs() == 2; }));
    xdotool("mouseup 1");
    EXPECT_TRUE(run_until([&] { return joined(to.source->rows) == "x a"; }));
    EXPECT_EQ(from.names(), "b");
}

TEST_F(Tabs, NoTabIsLostWhenEitherEndOfItsDragGoes)
{
    const auto delete_strip = [](strip& s) { s.root->remove_child(std::exchange(s.tabs, nullptr).get()); };
    const auto close_window = [](strip& s) { px_destroy_window(s.shown->px_window()); };
    const auto delete_source = [](strip& s) { s.source.reset(); };
    for (const auto destroy : std::initializer_list<void (*)(strip&)>{ delete_strip, close_window, delete_source })
        for (const bool at_target : { false, true })
        {
            strip from("a b", { 50, 100 }), to("x", { 50, 400 });
            const point over_there = to.origin() - from.origin() + tab(1);
            from.shown.press(tab(0));
            from.shown.move_mouse(tab(0) + nudge);
            from.shown.move_mouse(over_there);
            destroy(at_target ? to : from);
            from.shown.release(over_there);

            const auto holds_it = [](const strip& s) { return s.source && std::ranges::count(s.source->rows, "a"); };
            if (at_target)
                EXPECT_EQ(from.names(), "a* b");
            else
                EXPECT_EQ(to.tabs->get_num_tabs(), to.source->get_num_rows());
            EXPECT_TRUE(!from.source || holds_it(from) != holds_it(to));
        }
}

} // namespace
