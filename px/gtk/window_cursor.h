#pragma once

#include "px/gtk/native_window.h"

// Decides which shape the pointer has over a window's view; px/cursor.h has the rules.
class window_cursor
{
public:
    explicit window_cursor(px_window_t* window) : window(window) {}
    ~window_cursor();

    void set_tracking_rects(std::vector<px_tracking_rect_t> rects) { tracking_rects = std::move(rects); }
    void set(px_cursor_t explicit_shape);
    void reset();

    // Of all windows, only the one that the pointer was over last works its shape out again after every event.
    void pointer_is_over();
    void after_event();

    // These hide the pointer while somebody types, and show it again.
    void hide();
    void unhide();

private:
    px_cursor_t automatic_shape() const;
    void show(px_cursor_t new_shape, bool new_hidden);

    px_window_t* const window;
    std::vector<px_tracking_rect_t> tracking_rects;
    bool automatic = true;
    px_cursor_t shape = px_cursor_arrow;
    bool hidden = false;
    GdkCursor* shown = nullptr;
};
