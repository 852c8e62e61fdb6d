#pragma once

#include "base/ref_counted.h"
#include "px/geometry.h"

class TextBufferView;

// Ties a scroll position to the text that begins the row there, so that it keeps its place on the screen when text
// above it is edited, or when the font or the wrapping changes.
class scroll_anchor
{
public:
    void set(const SP<TextBufferView>& view, point position);

    // Until it is set, where the view is.
    point position(const SP<TextBufferView>& view) const;

private:
    point tracked_offset; // down from that text, which the view keeps as a named region; across from the left edge
};
