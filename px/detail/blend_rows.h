#pragma once

#include "px/render_context.h"

// Lays an image with alpha over an area of the target, of which only the visible part is written. It is a short cut
// for the cells of themed boxes: the image keeps its height unless its rows are all alike, and is not narrowed unless
// each row is of one colour. False, and nothing done, for any other.
[[nodiscard]] bool blend_rows(px_pixel_buffer target, recti area, recti visible, px_pixel_buffer image, uint8_t alpha);
