// Where the text of a view lies within its control.
#pragma once

#include "base/ref_counted.h"
#include "px/geometry.h"

class TextBufferView;

// All that is left of the text: the margin, the line numbers and the column of the fold buttons.
double calc_gutter_width(const SP<TextBufferView>& view);

// The padding that each row has above its text.
double calc_room_above_text(const SP<TextBufferView>& view);

// The part of a control's bounds that is right of the gutter and, when the text is centred, of the room before it.
rect calculate_text_area(const SP<TextBufferView>& view, rect bounds);
