// The lines of the document, which end at line feeds, wherever the view wraps them. Positions are clamped to the text.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

int64_t beginningOfHardLine(const SP<TextBufferView>& view, int64_t pos);
int64_t endOfHardLine(const SP<TextBufferView>& view, int64_t pos);
int64_t endOfHardLineIncludingNewline(const SP<TextBufferView>& view, int64_t pos);

SelectionRegion expandPointToHardLine(const SP<TextBufferView>& view, int64_t pos);
SelectionRegion expandPointToHardLineIncludingNewline(const SP<TextBufferView>& view, int64_t pos);
SelectionRegion expandToHardLine(const SP<TextBufferView>& view, SelectionRegion region);
SelectionRegion expandToHardLineIncludingNewline(const SP<TextBufferView>& view, SelectionRegion region);

// The same for what the user takes for lines: a fold makes one of all that it joins.
SelectionRegion expandToShownLine(const SP<TextBufferView>& view, SelectionRegion region);
SelectionRegion expandToShownLineIncludingNewline(const SP<TextBufferView>& view, SelectionRegion region);

// The whole lines that the region touches, as one region. The line at whose start it ends is not among them.
SelectionRegion expandToIntersectingLines(const SP<TextBufferView>& view, SelectionRegion region);

// These add lines without their line feeds: the region's own part of each; the whole of each that it touches; the
// whole of each that the selection touches.
void splitIntoLines(const SP<TextBufferView>& view, SelectionRegion region, SelectionSet& out);
void splitIntoIntersectingLines(const SP<TextBufferView>& view, SelectionRegion region, SelectionSet& out);
void splitSelectionIntoLineRegions(const SP<TextBufferView>& view, SelectionSet& out);
