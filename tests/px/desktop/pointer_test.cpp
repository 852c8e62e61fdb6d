#include "px/gtk/event_gate.h"
#include "px/gtk/native_window.h"
#include "tests/px/desktop/recording_window.h"

#include <X11/extensions/Xfixes.h>
#include <gdk/gdkx.h>

#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class Pointer : public desktop_test
{
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(desktop_test::SetUp());
        window.emplace();
        window->show();
    }

    // Clicks pass through the window manager, so they are waited for.
    std::vector<px_mouse_button_event_t> buttons(size_t count) const
    {
        EXPECT_TRUE(window->wait_for(px_event_type::mouse_button, count));
        std::vector<px_mouse_button_event_t> found;
        for (const px_event_t& event : window->events_of(px_event_type::mouse_button))
            found.push_back(event.mouse_button);
        return found;
    }

    px_mouse_motion_event_t last_motion() const
    {
        const auto motions = window->events_of(px_event_type::mouse_motion);
        return motions.empty() ? px_mouse_motion_event_t{} : motions.back().mouse_motion;
    }

    void press_left_at(int x, int y)
    {
        window->forget();
        xdotool(window->move_to(x, y) + "mousedown 1");
        buttons(1);
    }

    // For what the test's X server cannot make: exact times, and a touchpad.
    void send(GdkEventType type, const std::function<void(GdkEvent&)>& fill)
    {
        const c_ptr<GdkEvent, gdk_event_free> event(gdk_event_new(type));
        event->any.window = g_object_ref(gtk_widget_get_window(window->get()->view));
        gdk_event_set_device(event.get(),
                             gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
        fill(*event);
        deliver_to_gtk(event.get());
    }

    std::optional<recording_window> window;
};

// The pointer's picture, as the X server shows it.
struct cursor_image
{
    int hot_x, hot_y;
    std::vector<unsigned long> pixels;

    auto operator<=>(const cursor_image&) const = default;
    bool is_blank() const
    {
        return std::ranges::all_of(pixels, [](unsigned long p) { return p == 0; });
    }
};

cursor_image shown_cursor()
{
    const c_ptr<XFixesCursorImage, XFree> image(XFixesGetCursorImage(gdk_x11_get_default_xdisplay()));
    return { image->xhot, image->yhot, { image->pixels, image->pixels + image->width * image->height } };
}

} // namespace

TEST_F(Pointer, ButtonsHaveTheirNumbersAndTellWhichAreHeld)
{
    const std::pair<const char*, px_button_t> cases[] = {
        { "1", px_button_t::left }, { "2", px_button_t::middle }, { "3", px_button_t::right },
        { "8", px_button_t(4) },    { "9", px_button_t(5) },
    };
    for (const auto& [native, button] : cases)
    {
        window->forget();
        xdotool(window->move_to(10, 20) + "keydown shift click " + native);
        const auto events = buttons(2);
        xdotool("keyup shift");
        ASSERT_EQ(events.size(), 2u) << native;
        EXPECT_EQ((point{ events[0].x, events[0].y }), (point{ 10.5, 20.5 }));
        EXPECT_EQ(events[0].button, button);
        EXPECT_EQ(events[0].modifiers, px_modifier_shift | px_modifier_of(button));
        EXPECT_EQ(events[1].action, px_button_action_t::released);
        EXPECT_EQ(events[1].modifiers, px_modifier_shift);
    }

    window->forget();
    xdotool("mousedown 3 mousedown 8 click 1 mouseup 8 mouseup 3");
    EXPECT_EQ(buttons(6).at(2).modifiers, 0b1011u);
}

TEST_F(Pointer, ClicksAreCountedUpToThree)
{
    const auto actions = [&](std::initializer_list<std::tuple<unsigned, uint32_t, double>> presses) {
        window->forget();
        for (const auto& p : presses)
            send(GDK_BUTTON_PRESS, [&](GdkEvent& e) { std::tie(e.button.button, e.button.time, e.button.x_root) = p; });
        std::string counts;
        for (const px_event_t& event : window->events_of(px_event_type::mouse_button)) // sent, so there already
            counts += std::to_string(int(event.mouse_button.action));
        return counts;
    };
    EXPECT_EQ(actions({ { 1, 1000, 0 }, { 1, 1300, 2 }, { 1, 1600, 0 }, { 1, 1700, 0 }, { 1, 1800, 0 } }), "12311");
    EXPECT_EQ(actions({ { 1, 5000, 0 }, { 1, 6000, 0 } }), "11") << "too late";
    EXPECT_EQ(actions({ { 1, 9000, 0 }, { 1, 9100, 30 } }), "11") << "too far";
    EXPECT_EQ(actions({ { 1, 12000, 0 }, { 3, 12100, 0 } }), "11") << "another button";
    px_drop_further_clicks();
    EXPECT_EQ(actions({ { 3, 12200, 0 }, { 3, 12300, 0 }, { 1, 12400, 0 }, { 1, 12500, 0 } }), "12") << "after a list";

    window->forget();
    // One after the other, since a press that comes just as the window manager passes the last one on can get lost.
    g_object_set(gtk_settings_get_default(), "gtk-double-click-time", 600'000, nullptr);
    xdotool(window->move_to(50, 50) + "click 1");
    buttons(2);
    xdotool("click 1");
    EXPECT_EQ(buttons(4).size(), 4u) << "GDK's own event for a double click is dropped";
    EXPECT_EQ(buttons(4).at(2).action, px_button_action_t::double_click);
    gtk_settings_reset_property(gtk_settings_get_default(), "gtk-double-click-time");

    recording_window opened;
    opened.show();
    for (const uint32_t time : { 15000, 15100, 15500 })
        send(GDK_BUTTON_PRESS, [&](GdkEvent& e) {
            std::tie(e.button.button, e.button.time) = std::tuple(1u, time);
            if (time > 15000)
                g_set_object(&e.any.window, gtk_widget_get_window(opened.get()->view));
        });
    EXPECT_EQ(opened.events_of(px_event_type::mouse_button).size(), 1u) << "the second click is not for a new window";
}

TEST_F(Pointer, VelocityIsTheMeanOfTheLastFiveMovements)
{
    const struct
    {
        uint32_t time;
        double x, dx, velocity;
    } steps[] = {
        { 1000, 10, 10.5, 0 }, // the first has nothing to be measured against
        { 1100, 20, 10, 100 }, { 1200, 50, 30, 200 }, { 1200, 60, 10, 200 }, // no time, no sample
        { 1300, 80, 20, 200 }, { 1400, 80, 0, 150 },  { 1500, 120, 40, 200 }, { 1600, 180, 60, 300 },
    };
    for (const auto& step : steps)
    {
        send(GDK_MOTION_NOTIFY, [&](GdkEvent& e) {
            e.motion.time = step.time;
            e.motion.x = step.x;
        });
        EXPECT_EQ(last_motion().dx, step.dx) << step.time;
        EXPECT_NEAR(last_motion().velocity_x, step.velocity, 1e-6) << step.time;
        EXPECT_EQ(last_motion().velocity_y, 0) << step.time;
    }
}

TEST_F(Pointer, ADragIsFollowedOutsideOnlyWhileCaptured)
{
    press_left_at(10, 10);
    xdotool(window->move_to(30, 10));
    ASSERT_TRUE(run_until([&] { return last_motion().x == 30.5; }));
    EXPECT_EQ(last_motion().modifiers, 0x1u);
    xdotool(window->move_to(-100, 10) + "mouseup 1");
    EXPECT_TRUE(window->wait_for(px_event_type::mouse_left));
    EXPECT_EQ(last_motion().x, 30.5);
    EXPECT_EQ(buttons(1).size(), 1u);

    press_left_at(10, 10);
    window->forget();
    px_capture_mouse(*window);
    xdotool(window->move_to(-100, 10));
    ASSERT_TRUE(run_until([&] { return last_motion().x == -99.5; }));
    EXPECT_THAT(window->events_of(px_event_type::mouse_left), IsEmpty());
    xdotool("mouseup 1");
    EXPECT_EQ(buttons(1).at(0).action, px_button_action_t::released);
    EXPECT_TRUE(window->wait_for(px_event_type::mouse_left));
}

TEST_F(Pointer, ADragIsCancelledWhenItsReleaseWillGoElsewhere)
{
    recording_window other;
    other.show();
    px_set_window_position(other, { 50, 50 }, false);
    ASSERT_TRUE(run_until([&] { return other.frame().x1 == 50; }));
    GtkWidget* thief = GTK_WIDGET(toplevel_of(other));
    GdkSeat* seat = gdk_display_get_default_seat(gdk_display_get_default());

    press_left_at(40, 40);
    px_capture_mouse(*window);
    gtk_grab_add(thief);
    EXPECT_TRUE(window->wait_for(px_event_type::drag_cancelled));
    gtk_grab_remove(thief);

    window->forget();
    gdk_seat_grab(seat, gtk_widget_get_window(thief), GDK_SEAT_CAPABILITY_POINTER, false, nullptr, nullptr, nullptr,
                  nullptr);
    xdotool(window->move_to(20, 20));
    EXPECT_TRUE(window->wait_for(px_event_type::drag_cancelled));
    gdk_seat_ungrab(seat);
    xdotool("mouseup 1");
}

TEST_F(Pointer, ThePressThatBringsTheFocusComesAfterIt)
{
    recording_window other({ 100, 100 });
    other.show();
    std::vector<bool> focused;
    window->on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::mouse_button)
            focused.push_back(px_has_input_focus(event.window));
        return true;
    };
    xdotool(window->move_to(10, 10) + "click 1");
    buttons(2);
    EXPECT_THAT(focused, ElementsAre(true, true));
}

TEST_F(Pointer, PopUpsTakeClicksUnlessTheyAreTransparent)
{
    constexpr uint32_t flags = px_window_popup | px_window_borderless | px_window_no_mouse_motion;
    recording_window popup({ 60, 60 }, flags, *window), picture({ 60, 60 }, flags | px_window_transparent, *window);
    popup.show();
    picture.show();

    xdotool(popup.move_to(10, 10) + popup.move_to(30, 30) + "click 1");
    EXPECT_TRUE(popup.wait_for(px_event_type::mouse_button, 2));
    EXPECT_THAT(popup.events_of(px_event_type::mouse_motion), IsEmpty());
    EXPECT_THAT(picture.events, IsEmpty());
    EXPECT_TRUE(px_has_input_focus(*window));
}

TEST_F(Pointer, AWheelScrollsByLinesAndSteps)
{
    xdotool(window->move_to(10, 10) + "click 5 click 4 click 7");
    ASSERT_TRUE(window->wait_for(px_event_type::scroll, 3));
    std::vector<std::array<float, 5>> deltas;
    for (const px_event_t& e : window->events_of(px_event_type::scroll))
        deltas.push_back({ e.scroll.line_dx, e.scroll.line_dy, e.scroll.step_dx, e.scroll.step_dy, e.scroll.pixel_dy });
    EXPECT_THAT(deltas,
                ElementsAre(ElementsAre(0, 1, 0, 3, 0), ElementsAre(0, -1, 0, -3, 0), ElementsAre(1, 0, 3, 0, 0)));
}

TEST_F(Pointer, ATouchpadScrollsByPixelsInPhases)
{
    const c_ptr<void, g_object_unref> touchpad(
        g_object_new(GDK_TYPE_X11_DEVICE_CORE, "input-source", GDK_SOURCE_TOUCHPAD, nullptr));
    for (double delta : { 0.0, 0.5, -2.0, 0.0, 1.0 })
        send(GDK_SCROLL, [&](GdkEvent& e) {
            gdk_event_set_source_device(&e, GDK_DEVICE(touchpad.get()));
            e.scroll.direction = GDK_SCROLL_SMOOTH;
            e.scroll.delta_y = delta;
            e.scroll.is_stop = delta == 0;
        });

    using enum px_scroll_phase;
    using step = std::tuple<px_scroll_phase, float, float>;
    std::vector<step> steps;
    for (const px_event_t& e : window->events_of(px_event_type::scroll))
        steps.emplace_back(e.scroll.phase, e.scroll.pixel_dy, e.scroll.step_dy);
    EXPECT_THAT(steps, ElementsAre(step(began, 25, 0), step(changed, -100, 0), step(ended, 0, 0), step(began, 50, 0)));
}

TEST_F(Pointer, TheCursorFollowsTrackingRectanglesThenTheHandler)
{
    const auto move = [&](int x) {
        xdotool(window->move_to(x, 10));
        EXPECT_TRUE(run_until([&] { return last_motion().x == x + 0.5; }));
        return shown_cursor();
    };
    std::map<uint32_t, cursor_image> images;
    std::set<cursor_image> distinct;
    for (uint32_t shape : { 0, 1, 2, 8, 16, 24, 32, 64, 96, 40 })
    {
        px_set_cursor(*window, px_cursor_t(shape));
        distinct.insert(images[shape] = move(200 + int(shape)));
    }
    EXPECT_EQ(distinct.size(), images.size());
    EXPECT_EQ(images[px_cursor_ibeam_inverse].hot_y, 5);

    const px_tracking_rect_t rects[] = {
        { { 10, 0, 40, 20 }, px_cursor_resize_left },
        { { 0, 0, 20, 20 }, px_cursor_ibeam },
        { { 30, 0, 50, 20 }, px_cursor_resize_up },
    };
    px_set_tracking_rects(*window, rects, 3);
    window->cursor = px_cursor_ibeam_inverse;
    px_reset_cursor(*window);
    EXPECT_EQ(shown_cursor(), images[px_cursor_ibeam_inverse]);
    for (auto [x, shape] : { std::pair(9, 1), { 10, 8 }, { 35, 40 }, { 49, 32 }, { 50, 2 } })
        EXPECT_EQ(move(x), images[shape]) << x;

    xdotool("key a");
    EXPECT_TRUE(shown_cursor().is_blank());
    EXPECT_EQ(move(60), images[px_cursor_ibeam_inverse]);
}
