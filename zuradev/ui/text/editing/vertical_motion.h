// Moving carets up and down by the rows on the screen, and scrolling. A caret remembers in its xpos where it set out,
// and returns there after shorter rows.
#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/editing/view_fwd.h"

#include <functional>

// With moveToLimit, as always with extend, a caret that has no row left goes to that end of the text. Those that answer
// say whether the selection changed, or would.
bool shiftSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward, bool extend, bool moveToLimit);
bool canShiftSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward, bool extend);
bool shiftSelectionRegionsByPages(const SP<TextBufferView>& view, bool forward, bool extend);
// Gives every selection a further caret in the next row.
void addSelectionRegionsVertically(const SP<TextBufferView>& view, bool forward);

// Positive amounts scroll towards the start. With moveCaret a single caret stays in sight.
void scrollView(const SP<TextBufferView>& view, float lines, float columns, bool byPages, bool moveCaret);

void resetXPositions(const SP<TextBufferView>& view);

// What the motions are made of.
int64_t _shiftTextPointByLines(const SP<TextBufferView>& view, int64_t pos, int lines, bool moveToLimit, double xpos);
struct CaretStart
{
    int64_t pos;
    point place; // in its row, at the xpos that it remembers
};
// Answers where each of the carets comes to.
using LineStep = std::function<std::vector<int64_t>(const std::vector<CaretStart>&)>;
bool adjustSelectionVertically(const SP<TextBufferView>& view, bool extend, bool upward, const LineStep& step);
bool canAdjustSelectionVertically(const SP<TextBufferView>& view, bool extend, bool upward, const LineStep& step);
