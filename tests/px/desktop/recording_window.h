#pragma once

#include "px/event.h"
#include "px/render_context.h"
#include "px/window.h"
#include "tests/support/desktop.h"

#include <functional>

// A real window that notes what it is told, and answers as the test has set. It outlasts the closing of the window.
class recording_window
{
public:
    static constexpr color paper = { 240, 238, 230, 255 };

    explicit recording_window(point size = { 400, 300 }, uint32_t flags = 0, px_window_t* parent = nullptr);
    recording_window(const recording_window&) = delete;
    ~recording_window();

    // Null once the handler has been deleted.
    px_window_t* get() const { return window; }
    operator px_window_t*() const { return window; }

    // Waits until the window is painted and, unless it is a pop-up, has the focus; then forgets the events so far.
    void show();
    // The window's X11 id, for other programs.
    std::string id() const;

    // "mousemove" to a place in the window, as arguments for xdotool.
    std::string move_to(int x, int y) const;

    // Where the X server has the content area, whatever the window believes, and what it shows there.
    rect frame() const;
    screen_picture picture() const;
    // Waits until the pixel at that point has the colour.
    testing::AssertionResult shows(point position, color expected) const;

    // The events of a type, in order. Their texts are in `log`.
    std::vector<px_event_t> events_of(px_event_type type) const;
    [[nodiscard]] bool wait_for(px_event_type type, size_t count = 1) const;
    void forget();

    // What has happened. The log has a line for each event of the keyboard or with a text, such as "down ctrl+a",
    // "up a", "modifiers shift+", "character é", "command undo" and "file /tmp/a at 10,20".
    std::vector<px_event_t> events;
    std::vector<std::string> log;
    std::vector<std::vector<rect>> frames; // the rectangles of each paint
    int pre_paints = 0, pre_sleeps = 0;

    // How it answers. An event counts as unused and the window is blank paper, unless these say otherwise.
    std::function<bool(const px_event_t&)> on_event;
    std::function<void(px_render_context&)> on_paint;
    std::function<bool()> on_can_close;
    // For "enter", "motion", "exit" and "accept".
    std::function<unsigned(std::string_view step, point, px_shared_data*, unsigned actions)> on_drag;
    px_cursor_t cursor = px_cursor_arrow;
    px_input_client* input_client = nullptr;

private:
    class handler;

    const uint32_t flags;
    px_window_t* window;
};
