// The two ways in which what a handler paints reaches the screen.
#pragma once

#include "px/detail/paint_areas.h"
#include "px/gtk/native_window.h"
#include "px/render_context.h"

#include <cstdlib>
#include <span>

class window_canvas
{
public:
    virtual ~window_canvas() = default;

    // Has the area painted with GTK's next frame.
    virtual void invalidate(recti area) = 0;
    // Paints and shows the areas without waiting for a frame. False when the canvas can only paint within one.
    virtual bool paint_at_once(std::span<const recti> /*areas*/) { return false; }
};

// Paints the dirty rectangles into a buffer that all such windows share, and copies them to the screen.
std::unique_ptr<window_canvas> make_cairo_canvas(px_window_t* window);
// Keeps the picture in a texture, and sends it only what has changed. Null when there is no OpenGL.
std::unique_ptr<window_canvas> make_opengl_canvas(px_window_t* window);

// Hands the canvas what is dirty: for GTK's next frame, or for the user to see at once.
void flush_dirty_rects(px_window_t* window);
void show_dirty_rects(px_window_t* window);

// What the canvases share.

// Pixels per point of what is painted. Themes have images for 1 and 2 only, so a denser screen gets an enlargement.
int paint_scale(px_window_t* window);
// The part of the view to paint for an area that has changed: an enlargement blends neighbouring pixels.
recti reach_of(px_window_t* window, recti area);
// The whole view, in points.
recti view_bounds(px_window_t* window);
// Uninitialised memory for the pixels of a whole view.
using pixel_memory = c_ptr<uint32_t, std::free>;
pixel_memory allocate_pixels(size_t count);
// Has the handler paint the rectangles, which lie within the view, into a picture of the view at that scale, of which
// the buffer holds at least the rows that they touch. What it holds between them afterwards is not to be shown.
void paint_window(px_window_t* window, px_pixel_buffer buffer, std::span<const recti> dirty);
