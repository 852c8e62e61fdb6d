#include "px/gtk/native_window.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"
#include "tests/px/desktop/recording_window.h"
#include "tests/support/log_capture.h"
#include "tests/support/shell.h"

#include <gdk/gdkx.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace
{

using Windows = desktop_test;

std::string property_of(const recording_window& window, const char* name)
{
    settle();
    return run_command("xprop -id " + window.id() + ' ' + name);
}

std::string focused_window()
{
    Window focused = 0;
    int revert_to = 0;
    XGetInputFocus(gdk_x11_get_default_xdisplay(), &focused, &revert_to);
    return std::to_string(focused);
}

// As the button in the title bar does, through the window manager.
void ask_to_close()
{
    xdotool("key alt+F4");
}

} // namespace

TEST_F(Windows, TheUserClosesOneOnlyWhenItsHandlerAgrees)
{
    recording_window window;
    int asked = 0;
    window.on_can_close = [&] {
        if (++asked == 2)
            throw std::runtime_error("no answer");
        return asked == 3;
    };
    window.show();

    for (int attempt = 1; attempt <= 3; attempt++)
    {
        ASSERT_NE(window.get(), nullptr);
        ASSERT_TRUE(run_until([&] { return px_has_input_focus(window); }));
        ask_to_close();
        ASSERT_TRUE(run_until([&] { return asked == attempt; }));
    }
    EXPECT_EQ(window.get(), nullptr);
    EXPECT_EQ(window.events.back().type, px_event_type::window_close);
    EXPECT_EQ(get_current_window(), nullptr);
}

TEST_F(Windows, AHandlerThatClosesItsWindowLastsUntilItReturns)
{
    recording_window window;
    window.show();
    window.on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key)
        {
            px_set_full_screen(event.window, true);
            px_stop_modal_window(event.window, 1);
            px_destroy_window(event.window);
            EXPECT_NE(window.get(), nullptr);
            px_mark_rect_dirty(event.window, 0, 0, 10, 10);
            px_set_window_size(event.window, 50, 50);
            px_reset_cursor(event.window);
        }
        return false;
    };

    xdotool("key Return");
    EXPECT_EQ(window.get(), nullptr);
    EXPECT_THAT(window.log, ElementsAre("down enter"));
    EXPECT_EQ(window.events_of(px_event_type::window_close).size(), 1u);
}

TEST_F(Windows, AnExceptionInAHandlerIsLoggedAndTheWindowGoesOn)
{
    log_capture log;
    recording_window window;
    window.on_paint = [](px_render_context&) { throw std::runtime_error("from paint"); };
    window.show();
    window.on_event = [](const px_event_t&) -> bool { throw std::runtime_error("from an event"); };

    xdotool("key a");
    EXPECT_THAT(window.log, Contains("character a"));
    EXPECT_TRUE(window.shows({ 5, 5 }, recording_window::paper));
    EXPECT_THAT(log.text(), HasSubstr("from paint"));
    EXPECT_THAT(log.text(), HasSubstr("from an event"));
}

TEST_F(Windows, EveryHandlerHearsOfWorkAndOfSleep)
{
    recording_window first, second;
    settle();
    first.pre_paints = second.pre_paints = second.pre_sleeps = 0;
    for (int i = 0; i < 3; i++)
        px_set_timeout([] {}, 0);
    settle();
    EXPECT_GE(first.pre_paints, 3);
    EXPECT_EQ(second.pre_paints, first.pre_paints);
    EXPECT_GE(second.pre_sleeps, 1);
}

TEST_F(Windows, Titles)
{
    recording_window window;
    window.show();
    const std::string path = getenv("HOME") + std::string("/src/a.txt");
    const auto title = [&] {
        settle();
        return xdotool("getwindowname " + window.id());
    };
    EXPECT_EQ(title(), "Recording");

    const struct
    {
        const char *title, *path;
        uint32_t flags;
        const char *suffix, *expected;
    } cases[] = {
        { "a.txt", path.c_str(), 0, nullptr, "a.txt" },
        { "a.txt", path.c_str(), px_title_edited, "Project", "a.txt • — Project" },
        { "", path.c_str(), px_title_full_path, "Project", "~/src/a.txt — Project" },
        { "untitled", "", px_title_full_path, "", "untitled" },
        { "", "", px_title_full_path, nullptr, app_name },
        { "caf\xE9", "", 0, nullptr, "caf�" },
    };
    for (const auto& c : cases)
    {
        px_set_window_title(window, c.title, c.path, c.flags, c.suffix);
        EXPECT_EQ(title(), c.expected);
    }
    px_set_window_title(window, "");
    EXPECT_EQ(title(), app_name);
    px_set_window_title(nullptr, "ignored");
}

TEST_F(Windows, FlagsReachTheWindowManager)
{
    recording_window parent;
    parent.show();
    EXPECT_THAT(property_of(parent, "_NET_WM_ALLOWED_ACTIONS"), HasSubstr("RESIZE"));

    recording_window fixed({ 200, 100 }, px_window_fixed_size), dialog({ 200, 100 }, px_window_modal),
        borderless({ 200, 100 }, px_window_borderless);
    fixed.show();
    EXPECT_THAT(property_of(fixed, "_NET_WM_ALLOWED_ACTIONS"), Not(HasSubstr("RESIZE")));
    dialog.show();
    EXPECT_THAT(property_of(dialog, "_NET_WM_WINDOW_TYPE"), HasSubstr("DIALOG"));
    EXPECT_THAT(property_of(dialog, "-f WM_TRANSIENT_FOR 32c WM_TRANSIENT_FOR"), HasSubstr(parent.id()));
    borderless.show();
    EXPECT_THAT(property_of(borderless, "_NET_FRAME_EXTENTS"), HasSubstr("0, 0, 0, 0"));
}

TEST_F(Windows, FocusMovesOnlyWhenAskedFor)
{
    recording_window first, second, quiet, popup({ 50, 50 }, px_window_popup | px_window_borderless);
    EXPECT_EQ(get_current_window(), nullptr);
    first.show();
    second.show();
    EXPECT_EQ(first.events_of(px_event_type::focus_lost).size(), 1u);
    EXPECT_FALSE(px_has_input_focus(first));
    EXPECT_EQ(get_current_window(), second.get());

    px_show_window_without_focus(quiet);
    ASSERT_TRUE(run_until([&] { return !quiet.frames.empty(); }));
    popup.show();
    xdotool("key x");
    EXPECT_THAT(second.log, Contains("character x"));
    EXPECT_THAT(second.events_of(px_event_type::focus_lost), IsEmpty());

    px_acquire_input_focus(first);
    ASSERT_TRUE(first.wait_for(px_event_type::focus_gained));
    EXPECT_EQ(get_current_window(), first.get());
    px_hide_window(first);
    EXPECT_TRUE(first.wait_for(px_event_type::focus_lost, 2));
}

TEST_F(Windows, AClosedOneGivesTheFocusStraightToTheOneBefore)
{
    recording_window before, window;
    before.show();
    window.show();
    // The window manager's menu has the keyboard meanwhile.
    xdotool("key alt+space");
    ASSERT_TRUE(window.wait_for(px_event_type::focus_lost));
    xdotool("key Escape");
    ASSERT_TRUE(window.wait_for(px_event_type::focus_gained));

    px_destroy_window(window);
    EXPECT_EQ(focused_window(), before.id()); // at once: no window manager has been asked
}

TEST_F(Windows, AClosedOneLeavesTheFocusToTheNewOneThatIsAboutToGetIt)
{
    recording_window before, window, next;
    before.show();
    window.show();
    px_show_window(next);
    px_destroy_window(window);
    EXPECT_TRUE(next.wait_for(px_event_type::focus_gained));
    EXPECT_THAT(before.events_of(px_event_type::focus_gained), IsEmpty());
}

TEST_F(Windows, AClosedOneLeavesTheFocusToAnotherProgramThatHadItBefore)
{
    recording_window first, window;
    first.show();
    window.show();
    const c_ptr<Display, XCloseDisplay> program(XOpenDisplay(nullptr));
    const Window other = XCreateSimpleWindow(program.get(), DefaultRootWindow(program.get()), 0, 0, 200, 100, 0, 0, 0);
    XMapWindow(program.get(), other);
    XFlush(program.get());
    ASSERT_TRUE(window.wait_for(px_event_type::focus_lost));
    // With the keyboard, which the window manager has while the choice is made.
    xdotool("key alt+Tab");
    ASSERT_TRUE(window.wait_for(px_event_type::focus_gained));

    px_destroy_window(window);
    EXPECT_TRUE(run_until([&] { return focused_window() == std::to_string(other); }));
    EXPECT_THAT(first.events_of(px_event_type::focus_gained), IsEmpty());
}

TEST_F(Windows, WhatIsTypedWhileOneClosesReachesNoneThatIsOutOfSight)
{
    recording_window hidden, window;
    hidden.show();
    xdotool("windowminimize --sync " + hidden.id());
    window.show();
    std::optional<recording_window> closing_too;
    closing_too.emplace();
    window.on_event = [&](const px_event_t& event) {
        if (event.type == px_event_type::key && event.key.key == 'q' && event.key.pressed)
        {
            run_shell("xdotool key a b");
            closing_too.reset(); // and the keys have been read
            px_destroy_window(window);
        }
        return true;
    };
    xdotool("key q");
    EXPECT_THAT(hidden.log, testing::Not(Contains("down a")));

    xdotool("windowactivate --sync " + hidden.id() + " key c");
    EXPECT_THAT(hidden.log, Contains("down c"));
}

TEST_F(Windows, KnowWhetherTheyAreOnTheCurrentDesktop)
{
    recording_window window;
    EXPECT_TRUE(px_is_window_on_current_desktop_space(window)); // unknown so far
    window.show();
    EXPECT_TRUE(px_is_window_on_current_desktop_space(window));
    xdotool("set_desktop_for_window " + window.id() + " 1");
    EXPECT_TRUE(run_until([&] { return !px_is_window_on_current_desktop_space(window); }));
}

TEST_F(Windows, AModalRunKeepsInputFromTheOthersAndAnswersItsCode)
{
    recording_window parent({ 600, 400 });
    parent.show();
    recording_window dialog({ 200, 100 }, px_window_modal, parent);
    px_set_timeout(
        [&] {
            EXPECT_TRUE(run_until([&] { return px_has_input_focus(dialog); }));
            px_acquire_input_focus(parent);
            xdotool("key x" + parent.move_to(5, 5) + "click 1");
            px_stop_modal_window(dialog, 7);
            EXPECT_NE(dialog.get(), nullptr);
        },
        0);

    EXPECT_EQ(px_run_modal_window(dialog), 7);
    EXPECT_EQ(dialog.get(), nullptr);
    EXPECT_THAT(dialog.log, Contains("character x"));
    EXPECT_THAT(parent.log, IsEmpty());
    EXPECT_THAT(parent.events_of(px_event_type::mouse_button), IsEmpty());
}

TEST_F(Windows, AModalRunEndsWhenAnotherWindowGetsTheFocus)
{
    recording_window other, parent;
    other.show();
    parent.show();
    recording_window dialog({ 200, 100 }, px_window_modal, parent);
    px_set_timeout(
        [&] {
            EXPECT_TRUE(run_until([&] { return px_has_input_focus(dialog); }));
            xdotool("key a windowfocus --sync " + other.id() + " key b");
        },
        0);
    EXPECT_EQ(px_run_modal_window(dialog), -1);
    EXPECT_TRUE(run_until([&] { return std::ranges::count(other.log, "character b") > 0; }));
    EXPECT_THAT(dialog.log, Contains("character a"));
}

TEST_F(Windows, AModalRunThatIsCutShortAnswersMinusOne)
{
    for (void (*cut_short)() : { ask_to_close, abandon_nested_loops })
    {
        recording_window dialog({ 200, 100 }, px_window_modal);
        px_set_timeout(
            [&] {
                EXPECT_TRUE(run_until([&] { return px_has_input_focus(dialog); }));
                cut_short();
            },
            0);
        EXPECT_EQ(px_run_modal_window(dialog), -1);
        EXPECT_EQ(dialog.get(), nullptr);
    }
}
