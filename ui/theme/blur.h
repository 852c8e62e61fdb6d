#pragma once

#include "px/render_context.h"

// Lays an image, whose corner is the context's origin, over an area of the context. Where the image is at least half
// opaque, what lies behind it is blurred first. The image has the context's scale.
void composite_over_blur(px_render_context* context, rect area, px_pixel_buffer image);
