#pragma once

#include "px/color.h"

// Reads "#rgb", "#rgba", "#rrggbb", "#rrggbbaa" or an X11 name in any case, such as "AliceBlue" or "alice blue".
// The digits end, without an error, at the first character that is none. Any other text leaves *out as it was.
bool find_color_by_name(const char* text, color* out);
