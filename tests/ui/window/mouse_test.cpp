#include "px/drag_and_drop.h"
#include "tests/ui/window/window_fixture.h"
#include "ui/theme/theme.h"
#include "ui/window/tool_tips.h"

namespace
{

using WindowMouse = window_fixture;

struct probe_drag : drag_handler
{
    probe_drag(SP<probe> owner, drag_result on_release) : owner(std::move(owner)), on_release(on_release) {}
    ~probe_drag() override { owner->note("drag_over"); }

    drag_result handle_event(const px_event_t* event) override
    {
        if (event->type == px_event_type::mouse_button)
            return on_release;
        owner->note("dragged");
        return drag_result::handled;
    }
    px_cursor_t calculate_cursor() override { return cursor; }
    void tick(double) override
    {
        if (on_tick)
            on_tick();
    }

    SP<probe> owner;
    drag_result on_release;
    px_cursor_t cursor = px_cursor_arrow;
    std::function<void()> on_tick;
};

} // namespace

TEST_F(WindowMouse, ControlsHearThePointerComeAndGo)
{
    struct hovered : probe
    {
        using probe::probe;
        bool handle_event(const px_event_t*) override { return note("move"), true; }
        bool mouse_enter() override { return note("enter"), true; }
        bool mouse_exit() override { return note("exit"), true; }
    };
    probe* both = root->add<hovered>("both", { 0, 0, 100, 100 });
    both->add<hovered>("a", { 0, 0, 50, 100 });
    probe* b = both->add<hovered>("b", { 50, 0, 100, 100 });

    shown->move_mouse({ 10, 10 });
    EXPECT_EQ(probe::journal(), "both:enter both:move a:enter a:move");
    shown->move_mouse({ 60, 10 });
    EXPECT_EQ(probe::journal(), "a:move a:exit both:move b:enter b:move");
    b->remove_from_parent();
    shown->move_mouse({ 10, 10 });
    EXPECT_EQ(probe::journal(), "b:exit both:move a:enter a:move");
    shown->send({ px_event_type::mouse_left });
    EXPECT_EQ(probe::journal(), "both:exit a:exit");
}

TEST_F(WindowMouse, TheMapGetsWhatNoControlTakes)
{
    root->add("text", { 0, 0, 100, 100 })->command_names = { "down", "up", "zoom" };
    probe* button = root->add("button", { 0, 0, 20, 20 }, -1);
    button->on_event = [](const px_event_t& e) { return e.mouse_button.action == px_button_action_t::single_click; };
    shown->bind_mouse("[{'button': 'button1', 'press_command': 'down', 'command': 'up'},"
                      " {'button': 'scroll_up', 'modifiers': ['ctrl'], 'command': 'zoom'}]");

    EXPECT_TRUE(shown->click({ 50, 5 }));
    const std::string args = R"( {"event": {"button": 1, "x": 50.0, "y": 5.0}})";
    EXPECT_EQ(probe::journal(), "text:down" + args + " text:up" + args);
    EXPECT_TRUE(shown->click({ 5, 5 }));
    EXPECT_FALSE(shown->scroll({ 50, 5 }, { 0, -2 }));
    EXPECT_TRUE(shown->scroll({ 50, 5 }, { 0, -2 }, px_modifier_control));
    EXPECT_EQ(probe::journal(), "text:zoom text:zoom");
}

TEST_F(WindowMouse, ADragHasTheInputUntilItEnds)
{
    root->command_names = { "up" };
    root->on_event = [&](const px_event_t& e) {
        return e.type == px_event_type::mouse_button && (root->note("button"), false);
    };
    shown->bind_mouse("[{'button': 'button1', 'command': 'up'}]");
    const std::string up = R"(r:up {"event": {"button": 1, "x": 5.0, "y": 5.0}})";
    const std::pair<drag_result, std::string> cases[] = {
        { drag_result::finished, "r:drag_over " + up },
        { drag_result::pass_through, "r:drag_over r:button " + up },
        { drag_result::ignored, "" },
    };
    for (const auto& [on_release, expected] : cases)
    {
        shown->press({ 5, 5 });
        shown->get()->begin_drag(make_sp<probe_drag>(root, on_release));
        shown->move_mouse({ 500, 5 });
        shown->type("a");
        EXPECT_EQ(probe::journal(), "r:button r:dragged r:dragged");
        shown->release({ 5, 5 });
        EXPECT_EQ(probe::journal(), expected);
    }

    EXPECT_TRUE(shown->get()->is_dragging());
    shown->send({ px_event_type::drag_cancelled });
    EXPECT_EQ(probe::journal(), "r:drag_over");
    EXPECT_FALSE(shown->get()->is_dragging());
}

TEST_F(WindowMouse, AWindowMayGoInTheTickOfItsDrag)
{
    SP<probe_drag> drag = make_sp<probe_drag>(root, drag_result::finished);
    drag->on_tick = [&] { px_destroy_window(shown->get()->px_window()); };
    shown->get()->begin_drag(std::exchange(drag, {}));
    ASSERT_TRUE(run_until([&] { return !root->get_window(); }));
    EXPECT_EQ(probe::journal(), "r:drag_over");
}

TEST_F(WindowMouse, APressWhereTwoSplittersCrossDragsBoth)
{
    struct split : probe
    {
        using probe::probe;
        void create_tracking_rects(std::vector<tracking_rect>* rects) override
        {
            rects->push_back({ { 20, -50, 26, 500 }, px_cursor_resize_left, this, px_cursor_resize_left });
            rects->push_back({ { 0, 20, 500, 26 }, px_cursor_resize_up, this, px_cursor_resize_up });
        }
        SP<drag_handler> drag_tracking_rect(int id, const px_mouse_button_event_t*) override
        {
            const SP<probe_drag> drag = make_sp<probe_drag>(this, drag_result::finished);
            drag->cursor = px_cursor_t(id);
            return drag;
        }
    };
    probe* panes = root->add<split>("s", { 10, 10, 100, 90 });
    EXPECT_FALSE(shown->click({ 32, 5 })); // on the band, but outside its control

    EXPECT_TRUE(shown->press({ 32, 32 }));
    EXPECT_EQ(shown->get()->calculate_cursor({}), px_cursor_resize_left | px_cursor_resize_up);
    shown->move_mouse({ 32, 50 });
    shown->release({ 32, 50 });
    EXPECT_EQ(probe::journal(), "s:dragged s:dragged s:drag_over s:drag_over");

    panes->remove_from_parent();
    EXPECT_FALSE(shown->press({ 32, 32 }));
}

TEST_F(WindowMouse, ADragOfTheDesktopGoesToTheControlThatWantsIt)
{
    struct target : probe
    {
        using probe::probe;
        bool sys_drag_query(px_shared_data*, unsigned) override { return true; }
        unsigned sys_drag_enter(point, px_shared_data*, unsigned) override { return note("enter"), px_drag_copy; }
        unsigned sys_drag_motion(point, px_shared_data*, unsigned offered) override { return offered & px_drag_move; }
        void sys_drag_exit(px_shared_data*) override { note("exit"); }
        bool sys_drag_accept(point, px_shared_data*, unsigned) override { return note("accept"), true; }
    };
    root->add<target>("a", { 0, 0, 50, 100 });
    probe* b = root->add<target>("b", { 50, 0, 100, 100 });
    window* w = shown->get();
    const unsigned both = px_drag_copy | px_drag_move;

    EXPECT_EQ(w->drag_enter({ 150, 5 }, nullptr, both), px_drag_none);
    EXPECT_EQ(w->drag_motion({ 5, 5 }, nullptr, both), px_drag_move);
    EXPECT_EQ(w->drag_motion({ 55, 5 }, nullptr, px_drag_copy), px_drag_none);
    EXPECT_TRUE(w->drag_accept({ 55, 5 }, nullptr, both));
    EXPECT_FALSE(w->drag_accept({ 55, 5 }, nullptr, both));
    EXPECT_EQ(probe::journal(), "a:enter a:exit b:enter b:accept");

    w->drag_enter({ 55, 5 }, nullptr, both);
    b->remove_from_parent();
    EXPECT_FALSE(w->drag_accept({ 55, 5 }, nullptr, both));
    EXPECT_EQ(probe::journal(), "b:enter b:exit");
}

TEST_F(WindowMouse, AToolTipComesAfterARestAndThenFollowsAtOnce)
{
    struct tip : control
    {
        control_size calculate_size() override { return { .preferred = { 60.5, 20 } }; }
    };
    struct helpful : probe
    {
        using probe::probe;
        bool has_tool_tip() override { return true; }
        control* get_tool_tip() override { return note("asked"), new tip; }
    };
    const theme look;
    const SP<control> a = root->add<helpful>("a", { 10, 10, 50, 30 });
    root->add<helpful>("b", { 50, 10, 90, 30 });
    const auto tip_frame = [&] {
        px_window_t* native = window::get_windows().back()->px_window();
        const point at = px_window_position(native) - px_window_position(root->get_px_window());
        return rect{ at.x, at.y, at.x + px_window_size(native).x, at.y + px_window_size(native).y };
    };

    shown->move_mouse({ 20, 20 });
    EXPECT_EQ(probe::journal(), "");
    ASSERT_TRUE(run_until([] { return window::get_windows().size() == 2; }));
    EXPECT_EQ(tip_frame(), (rect{ 10, 31, 71, 51 }));
    for (window* each : window::get_windows())
        each->set_theme(&look);
    EXPECT_EQ(window::get_windows().back()->get_theme(), &look);

    shown->move_mouse({ 150, 20 });
    EXPECT_EQ(window::get_windows().size(), 1u);
    shown->move_mouse({ 60, 20 });
    EXPECT_EQ(tip_frame(), (rect{ 50, 31, 111, 51 }));
    EXPECT_EQ(probe::journal(), "a:asked b:asked");

    shown->click({ 60, 20 });
    shown->move_mouse({ 20, 20 });
    EXPECT_EQ(window::get_windows().size(), 1u);

    // A tip goes with its control, and with its window.
    ASSERT_TRUE(run_until([] { return window::get_windows().size() == 2; }));
    root->remove_child(a.get());
    EXPECT_TRUE(run_until([] { return window::get_windows().size() == 1; }));
    shown->move_mouse({ 60, 20 });
    ASSERT_TRUE(run_until([] { return window::get_windows().size() == 2; }));
    shown.reset();
    EXPECT_THAT(window::get_windows(), testing::IsEmpty());
}

TEST(ToolTip, StaysOnTheScreenOfItsControl)
{
    const std::vector<px_screen_t> screens = { { { 0, 0, 1000, 800 } }, { { 1000, 100, 1500, 160 } } };
    const std::pair<rect, point> cases[] = {
        { { 10, 10, 30, 30 }, { 10, 31 } },
        { { 950, 770, 990, 790 }, { 900, 730 } },
        { { 990, 120, 1030, 140 }, { 1000, 100 } },
        { { -90, 10, -70, 30 }, { 0, 31 } },
    };
    for (const auto& [source, expected] : cases)
        EXPECT_EQ(place_tool_tip(source, { 100, 40 }, screens), expected) << source;
}
