#pragma once

#include "base/ref_counted.h"
#include "px/geometry.h"

class TextBufferView;

// Ties a scroll position to the line of text that lies there, so that the line keeps its place on the screen when text
// above it is edited, or when the font or the width changes.
class scroll_anchor
{
public:
    void set(const SP<TextBufferView>& view, point position);

    // Until it is set, where the view is.
    point position(const SP<TextBufferView>& view) const;

private:
    point tracked_offset; // from the start of the line, which the view keeps as a named region
};
