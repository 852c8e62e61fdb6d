// Soft edges, written straight into a context's pixels and cut by its clip. Strips are in window coordinates.
#pragma once

#include "px/color.h"
#include "px/geometry.h"

#include <functional>

class px_render_context;

// Lays a ramp over the strip, which eases from one colour at its left edge to the other `width` points further right.
// Does nothing for a width above 32.
void blend_horizontal_gradient(px_render_context* context, rect strip, color from, color to, int width);

// The last few points of a control of this size at the context's origin, over which a text that is cut off fades.
rect fade_strip(const px_render_context* context, point size);

// How much of the text is covered at the start of that strip.
constexpr uint8_t fade_start_alpha = 96;

// Within the strip, what the function paints fades towards the right into what was there before.
void draw_fading(px_render_context* context, rect strip, const std::function<void()>& paint);
