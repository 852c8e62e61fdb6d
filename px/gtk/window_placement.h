#pragma once

#include "px/gtk/native_window.h"

#include <functional>

// Where a window is, and how large. The window manager takes its time over a request, so this keeps what was asked for
// until it hears what has become of it.
class window_placement
{
public:
    // Places the window in the middle of the main screen.
    window_placement(px_window_t* window, point size);

    // Where the content area is on the screen.
    point position() const;
    point size() const { return size_; }
    rect normal_frame() const;
    void move(point position);
    void resize(point size);
    // Keeps the window manager from choosing a place of its own.
    void before_showing() { move(position()); }
    // Lets the frame make room for a menu bar that comes, or close up behind one that goes.
    void keep_content_area(const std::function<void()>& change_menu_bar);

    bool full_screen() const { return full_screen_; }

    std::string serialise() const;
    void deserialise(const char* text);

private:
    bool is_normal() const { return !maximised && !full_screen_; }
    double menu_bar_height() const;
    void request_size(point size);
    void take_origin(point origin);
    void take_size(point size);
    void on_allocated();
    void on_state_changed(GdkWindowState state);

    px_window_t* const window;
    point origin, normal_origin; // of the toplevel, which includes the menu bar
    point size_, normal_size;
    bool maximised = false; // in full screen: whether it was maximised before
    bool full_screen_ = false;
};
