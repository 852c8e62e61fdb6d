// Scrolling a view so that a place in the text can be seen. A fold that hides the place is opened.
#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/editing/view_fwd.h"

// Scrolls as little as will do or, with center, so that a place above or below the view comes to its middle. It also
// ends the snippet whose fields the selection has left.
void translateViewToShowPoint(const SP<TextBufferView>& view, int64_t pos, bool center);
// These two scroll even when the place is in sight.
void translateViewToShowPointAtCenter(const SP<TextBufferView>& view, int64_t pos);
void translateViewToShowPointAtTop(const SP<TextBufferView>& view, int64_t pos);

// The caret's end wins when both do not fit.
void translateViewToShowRegion(const SP<TextBufferView>& view, SelectionRegion region, bool center);
// Shows the nearest caret, unless one is in sight.
void translateViewToShowSelectionSet(const SP<TextBufferView>& view, const SelectionSet& set, bool center);
void translateViewToShowSelection(const SP<TextBufferView>& view, bool center);

bool isInSight(const SP<TextBufferView>& view, SelectionRegion caret);
bool isAnyCaretInSight(const SP<TextBufferView>& view);
// Where the top of a caret must lie to count as in sight, in view units.
interval2d visibleTextBounds(const SP<TextBufferView>& view);
// The distance to the nearer of the top-left and the bottom-right corner.
double distanceFrom(const interval2d& area, point p);
