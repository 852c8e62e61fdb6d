// Which dirty rectangles are painted together. Each area costs a walk over the window's controls, and each pixel of it
// costs too, so near rectangles share an area and distant ones have their own.
#pragma once

#include "px/geometry.h"

#include <vector>

// Bounds the walks of one frame, however many carets blink in it.
constexpr size_t max_paint_areas = 16;

// Adds the rectangle to the areas, one of which then holds all of it. Areas may overlap.
void add_paint_area(std::vector<recti>* areas, recti dirty);

// The smallest rectangle around both, where an empty one counts for nothing.
recti enclosing(recti a, recti b);
