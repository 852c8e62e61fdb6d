#pragma once

#include "base/ref_counted.h"
#include "px/geometry.h"
#include "zuradev/ui/text/layout/layout_info.h"

class TextBufferView;

// Ties a scroll position to the line of text that lies there, so that the line keeps its place on the screen when text
// above it is edited, or when the font or the width changes. When the line wraps anew, the same text stays at the top.
class scroll_anchor
{
public:
    void set(const SP<TextBufferView>& view, point position);

    // Where the view has to scroll for that. Until `set` is called, it is where the view is.
    point position(const SP<TextBufferView>& view);

private:
    point tracked_offset;               // y is from the line's place, which the view keeps as a named region
    std::optional<LayoutInfo> wrapping; // in which that is so; none while the view has had no size
    // These two give the offset when the wrapping is another one.
    int64_t characters_before = 0; // from the start of the line to that of the row at the position
    double height_before = 0;      // from the top of that row
};
