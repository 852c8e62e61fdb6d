// For the tests of controls. Their program is  add_tests(... DESKTOP ... LIBRARIES control_support).
//
//     class Lamp : public desktop_test {};
//
//     TEST_F(Lamp, LightsUpWhenClicked)
//     {
//         control_window shown(make_sp<lamp>(), { 40, 40 });
//         shown.click({ 20, 20 });
//         EXPECT_EQ(shown.picture().at(20, 20), yellow);
//     }
#pragma once

#include "px/event.h"
#include "tests/support/desktop.h"
#include "ui/input/binding_map.h"
#include "ui/input/pointer_binding_map.h"
#include "ui/window/window.h"

// A control as the root of a real window. Events take the way that the desktop's take, but are made here, so each has
// had its effect when the call returns. Positions are in window coordinates, and the answers say whether it was used.
class control_window : window_handler
{
public:
    // Returns when the window is on the screen and, unless it is a pop-up, has the focus. The theme must outlive it.
    explicit control_window(SP<control> root, point size = { 400, 300 }, const theme* look = nullptr,
                            uint32_t flags = 0);
    control_window(const control_window&) = delete;
    ~control_window() override;

    // Null once it has closed. Events then do nothing.
    window* get() const { return shown; }
    window* operator->() const { return shown; }

    // Entries of a key map, which are added, and of a mouse map, which replace those before. ' stands for ".
    void bind_keys(const std::string& entries);
    void bind_mouse(const std::string& entries);

    bool send(px_event_t event);
    // A command string, along the input focus. ' stands for ".
    bool run(std::string command);

    // Presses and releases a key such as "ctrl+shift+k" or "enter". Answers for the press.
    bool key(const std::string& name);
    // A character event for each code point.
    void type(const std::string& text);

    // The events carry the bits of the buttons that are held.
    bool move_mouse(point to, uint32_t modifiers = 0);
    bool press(point at, px_button_t button = px_button_t::left, int clicks = 1, uint32_t modifiers = 0);
    bool release(point at, px_button_t button = px_button_t::left, uint32_t modifiers = 0);
    // Moves there, presses and releases. Answers for the press.
    bool click(point at, px_button_t button = px_button_t::left, int clicks = 1, uint32_t modifiers = 0);
    // With the left button, in a few steps.
    void drag(point from, point to, uint32_t modifiers = 0);
    // Notches of a wheel; positive ones scroll towards the end.
    bool scroll(point at, point notches, uint32_t modifiers = 0);

    // Runs the main loop until no control of the window is animated.
    [[nodiscard]] bool finish_animations();

    // Returns when all that is dirty has been painted.
    void paint();
    // What the screen shows once all that is dirty has been painted, in device pixels.
    screen_picture picture();
    // The same after a repaint of everything. Where the two differ, something was not marked dirty.
    screen_picture repainted_picture();

    binding_map keys;
    pointer_binding_map buttons;
    std::function<bool()> may_close; // without it, the window always may

private:
    bool can_close(window*) override { return !may_close || may_close(); }
    void on_close(window*) override { shown = nullptr; }

    window* shown;
    point mouse;
    uint32_t held_buttons = 0;
};
