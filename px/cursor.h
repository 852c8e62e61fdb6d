// The shape of the mouse pointer over a window.
#pragma once

#include "px/geometry.h"

#include <algorithm>
#include <cstdint>

struct px_window_t;

// The resize shapes are direction bits. A combination without a name shows an open hand.
enum px_cursor_t : uint32_t
{
    px_cursor_arrow = 0,
    px_cursor_ibeam = 1,
    px_cursor_ibeam_inverse = 2, // light, for dark backgrounds
    px_cursor_resize_left = 8,
    px_cursor_resize_right = 16,
    px_cursor_resize_left_right = 24,
    px_cursor_resize_up = 32,
    px_cursor_resize_down = 64,
    px_cursor_resize_up_down = 96,
};

// The shape for a place that two areas claim: directions add up, otherwise the higher value wins.
constexpr px_cursor_t combine_cursor(px_cursor_t a, px_cursor_t b)
{
    return std::min(a, b) >= px_cursor_resize_left ? px_cursor_t(a | b) : std::max(a, b);
}

struct px_tracking_rect_t
{
    rect area;
    px_cursor_t cursor = px_cursor_arrow;
};

// A window's cursor is automatic at first: that of the tracking rectangles under the pointer, else what the handler's
// calculate_cursor answers. It is worked out again after every event.
void px_set_tracking_rects(px_window_t* window, const px_tracking_rect_t* rects, int count);

// Shows one shape until px_reset_cursor makes the cursor automatic again.
void px_set_cursor(px_window_t* window, px_cursor_t cursor);
void px_reset_cursor(px_window_t* window);
