// Stepping through regions that lie beside the selection. After the last comes the first.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Makes the region, clamped to the text, the only selection, and shows it.
void selectAndShowRegion(const SP<TextBufferView>& view, SelectionRegion region);

// Both start from the anchor of the last selection.
void selectNextRegion(const SP<TextBufferView>& view, const SelectionSet& regions);
void selectPrevRegion(const SP<TextBufferView>& view, const SelectionSet& regions);

bool hasMisspellings(const SP<TextBufferView>& view);
void nextMisspelledWord(const SP<TextBufferView>& view);
void prevMisspelledWord(const SP<TextBufferView>& view);
