// Paints a control and all below it, from back to front. The area is in the control's own coordinates, and children
// outside it are skipped.
#pragma once

#include "px/geometry.h"

class control;
class px_render_context;

void draw_controls(px_render_context* context, control* top, rect area);

// Also skips the children that meet none of the dirty rectangles. These, and the control's origin, are in window
// coordinates.
void draw_controls(px_render_context* context, control* top, rect area, point origin, const rect* dirty, int count);
