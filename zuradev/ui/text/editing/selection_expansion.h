// Growing every selection to the unit around it. Done again, most go on to the next larger one.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

void expandSelectionToWord(const SP<TextBufferView>& view);
// To the line, without and with its line feed. Here and below, a fold makes one line of all that it joins.
void expandSelectionToHardLine(const SP<TextBufferView>& view);
void expandSelectionToEntireHardLine(const SP<TextBufferView>& view);
// First selects the whole lines, then moves the caret's end of the block by one line.
void expandByWholeLines(const SP<TextBufferView>& view, bool forward);

// The inside of the pair around the region, then the pair; (0, 0) when there is none. The kinds are a mask like the
// document's own.
SelectionRegion expandRegionToBrackets(const SP<TextBufferView>& view, unsigned kinds, SelectionRegion region);
void expandSelectionToBrackets(const SP<TextBufferView>& view, unsigned kinds);

// To the syntax scope or to the brackets, whichever is less.
void expandSelectionToScope(const SP<TextBufferView>& view);
// The content of the element, then the element.
void expandSelectionToTag(const SP<TextBufferView>& view);
void expandSelectionToIndentation(const SP<TextBufferView>& view);
