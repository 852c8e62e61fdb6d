// Reshaping the whole selection, without a change of the text.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

void selectAll(const SP<TextBufferView>& view);
// Keeps the first region.
void singleSelection(const SP<TextBufferView>& view);
// Leaves a caret at both ends of every region.
void splitSelection(const SP<TextBufferView>& view);
void splitSelectionIntoLines(const SP<TextBufferView>& view);
void invertSelection(const SP<TextBufferView>& view);

// How every motion ends: selects the regions, trims the automatic white space that was left behind, and scrolls.
void moveSelectionTo(const SP<TextBufferView>& view, const SelectionSet& regions);
