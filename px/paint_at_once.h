#pragma once

struct px_window_t;

// Repaints the rectangle between two corners now, for what cannot wait for the next frame. The layout may be out of
// date. Does nothing where the desktop shows only whole frames.
void px_paint_rect_at_once(px_window_t* window, int x1, int y1, int x2, int y2);
