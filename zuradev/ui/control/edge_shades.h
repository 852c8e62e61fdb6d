// The shades at the edges of a text, which tell that it goes on beyond them. Both are blended straight into the pixels.
// Strips are in the context's own coordinates; those of ui/widgets/fade.h are in the window's.
#pragma once

#include "px/color.h"
#include "px/geometry.h"

class px_render_context;

// Eases from one colour at the left edge of the strip to another at its right. A strip wider than 32 is not drawn.
void blend_horizontal_gradient(px_render_context* context, rect strip, color left, color right);

// Eases from the opaque colour at the top edge of the strip to nothing at its bottom.
void blend_top_fade(px_render_context* context, rect strip, color background);
