#include "px/gtk/menu_bar.h"
#include "tests/px/desktop/recording_window.h"

namespace
{

using Placement = desktop_test;

rect believed_frame(px_window_t* window)
{
    const point corner = px_window_position(window), size = px_window_size(window);
    return { corner.x, corner.y, corner.x + size.x, corner.y + size.y };
}

// Waits until the X server and the window both say that the content area is there.
testing::AssertionResult comes_to(const recording_window& window, rect expected)
{
    if (run_until([&] { return window.frame() == expected && believed_frame(window) == expected; }))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "is at " << window.frame() << ", believes " << believed_frame(window);
}

rect screen()
{
    return px_screen_geometry().at(0).frame;
}

} // namespace

TEST_F(Placement, ANewWindowIsInTheMiddleOfTheScreen)
{
    ASSERT_EQ(screen(), (rect{ 0, 0, 2560, 1440 }));
    recording_window window({ 801, 600 });
    const rect middle{ 879, 420, 1680, 1020 };
    EXPECT_EQ(believed_frame(window), middle);
    window.show();
    EXPECT_TRUE(comes_to(window, middle));
}

TEST_F(Placement, WhatIsSetHoldsAtOnceAndThenOnTheScreen)
{
    for (uint32_t flags : { 0u, px_window_fixed_size, px_window_popup | px_window_borderless, px_window_opengl })
    {
        SCOPED_TRACE(flags);
        recording_window window({ 400, 300 }, flags);
        px_set_widow_frame(window, { 100, 120, 350, 320 });
        EXPECT_EQ(window.events_of(px_event_type::resize).size(), 1u);
        window.show();
        EXPECT_TRUE(comes_to(window, { 100, 120, 350, 320 }));

        px_set_window_position(window, { 500, 400 }, false);
        px_set_window_size(window, 150, 90);
        EXPECT_EQ(believed_frame(window), (rect{ 500, 400, 650, 490 }));
        EXPECT_TRUE(comes_to(window, { 500, 400, 650, 490 }));

        px_hide_window(window);
        settle();
        window.show();
        EXPECT_TRUE(comes_to(window, { 500, 400, 650, 490 }));
    }
}

TEST_F(Placement, FollowsTheUser)
{
    recording_window window;
    window.show();
    xdotool("windowsize " + window.id() + " 500 200 windowmove " + window.id() + " 30 60");
    EXPECT_TRUE(comes_to(window, { 30, 60, 530, 260 }));
    EXPECT_TRUE(window.wait_for(px_event_type::resize));
    EXPECT_EQ(px_serialise_window_position(window), "30 60 500 200 0");
}

TEST_F(Placement, LeavesTheMenuBarOut)
{
    recording_window window;
    px_set_menu({ .children = { { .caption = "File" } } });
    px_deserialise_window_position(window, "100 200 300 150 0");
    window.show();
    EXPECT_TRUE(comes_to(window, { 100, 200, 400, 350 }));
    EXPECT_EQ(px_serialise_window_position(window), "100 200 300 150 0");

    const double bar_height = window.get()->menu_bar->height();
    ASSERT_GT(bar_height, 10);
    px_set_auto_hide_menu(window, true);
    EXPECT_TRUE(comes_to(window, { 100, 200 - bar_height, 400, 350 }));
}

// Or a window would creep, or shrink, from one session to the next.
TEST_F(Placement, KeepsARestoredFrameWhenTheMenuBarComesOrHidesAfterwards)
{
    recording_window shown, hidden;
    px_deserialise_window_position(shown, "100 200 300 150 0");
    px_deserialise_window_position(hidden, "500 200 300 150 0");
    shown.show();
    px_set_menu({ .children = { { .caption = "File" } } });
    px_set_auto_hide_menu(hidden, true);
    hidden.show();
    EXPECT_TRUE(run_until([&] { return gtk_widget_get_allocated_height(GTK_WIDGET(shown.get()->column)) > 150; }));
    EXPECT_TRUE(comes_to(shown, { 100, 200, 400, 350 }));
    EXPECT_TRUE(comes_to(hidden, { 500, 200, 800, 350 }));
}

TEST_F(Placement, FullScreenKeepsTheNormalFrame)
{
    recording_window window;
    px_set_widow_frame(window, { 100, 120, 500, 420 });
    window.show();

    px_set_full_screen(window, true);
    px_set_full_screen(window, true);
    EXPECT_FALSE(px_get_full_screen(window));
    EXPECT_TRUE(comes_to(window, screen()));
    EXPECT_TRUE(px_get_full_screen(window));
    EXPECT_EQ(window.events_of(px_event_type::full_screen_enter).size(), 1u);
    EXPECT_EQ(px_window_normal_size(window), (point{ 400, 300 }));
    EXPECT_EQ(px_serialise_window_position(window), "100 120 400 300 0");

    px_set_full_screen(window, false);
    EXPECT_TRUE(comes_to(window, { 100, 120, 500, 420 }));
    EXPECT_FALSE(px_get_full_screen(window));
    EXPECT_EQ(window.events_of(px_event_type::full_screen_exit).size(), 1u);
}

TEST_F(Placement, AMaximisedWindowComesBackSoAndStillKnowsItsNormalFrame)
{
    recording_window window;
    px_deserialise_window_position(window, "100 120 400 300 1");
    window.show();
    ASSERT_TRUE(run_until([&] { return px_window_size(window).x == screen().width(); }));
    EXPECT_EQ(px_window_normal_size(window), (point{ 400, 300 }));
    EXPECT_EQ(px_serialise_window_position(window), "100 120 400 300 1");

    gtk_window_unmaximize(toplevel_of(window));
    EXPECT_TRUE(comes_to(window, { 100, 120, 500, 420 }));
    EXPECT_EQ(px_serialise_window_position(window), "100 120 400 300 0");

    gtk_window_maximize(toplevel_of(window));
    ASSERT_TRUE(run_until([&] { return px_window_size(window).x == screen().width(); }));
    EXPECT_EQ(px_serialise_window_position(window), "100 120 400 300 1");
}

TEST_F(Placement, PositionTextsFromElsewhere)
{
    const char* const untouched = "1080 570 400 300 0";
    const struct
    {
        const char *text, *expected;
    } cases[] = {
        { "-50 40 200 100 0", "-50 40 200 100 0" },    // partly visible
        { "5000 40 200 100 0", "1180 670 200 100 0" }, // on a screen that has gone
        { "9000 0 4000 3000 0", "0 0 2560 1440 0" },   // and a larger one
        { "0 0 2000000000 100 0", "0 0 16000 100 0" },
        { "", untouched },
        { "10 10 0 100 0", untouched },
        { "10 10 100", untouched },
        { "10 10 99999999999 100 0", untouched },
        { "left top wide high no", untouched },
    };
    for (const auto& c : cases)
    {
        recording_window window;
        px_deserialise_window_position(window, c.text);
        EXPECT_EQ(px_serialise_window_position(window), c.expected) << c.text;
    }
}
