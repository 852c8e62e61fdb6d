// Moving every caret sideways. With extend the anchors stay where they are. The view scrolls to the carets.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

#include <functional>

// Moves each caret to where the function says.
void adjustSelection(const SP<TextBufferView>& view, bool extend, const std::function<int64_t(int64_t)>& destination);

// Moves by characters. Without extend a selected region only collapses to its side.
void shiftSelectionRegions(const SP<TextBufferView>& view, bool forward, bool extend);

void shiftSelectionRegionsByWords(const SP<TextBufferView>& view, bool forward, bool extend);
void shiftSelectionRegionsByWordEnds(const SP<TextBufferView>& view, bool forward, bool extend);
void shiftSelectionRegionsByWordBoundaries(const SP<TextBufferView>& view, bool forward, bool extend);
void shiftSelectionRegionsBySubWords(const SP<TextBufferView>& view, bool forward, bool extend);
void shiftSelectionRegionsBySubWordEnds(const SP<TextBufferView>& view, bool forward, bool extend);
void shiftSelectionRegionsBySubWordBoundaries(const SP<TextBufferView>& view, bool forward, bool extend);
// The mask holds the classes of word_classes.h.
void shiftSelectionRegionsByStops(const SP<TextBufferView>& view, bool forward, bool extend, unsigned mask);
void shiftSelectionRegionsByStopsWithSeparators(const SP<TextBufferView>& view, bool forward, bool extend,
                                                unsigned mask, zevur::usubstring separators);
void shiftSelectionRegionsByLineBoundaries(const SP<TextBufferView>& view, bool forward, bool extend);

// Moves to the other side of the pair around the caret. A caret inside stays inside, unless forceOuter.
void shiftSelectionRegionsToBrackets(const SP<TextBufferView>& view, bool extend, bool forceOuter);
void shiftSelectionRegionsToBof(const SP<TextBufferView>& view, bool extend);
void shiftSelectionRegionsToEof(const SP<TextBufferView>& view, bool extend);
void shiftSelectionRegionsToBeginningOfHardLine(const SP<TextBufferView>& view, bool extend);
void shiftSelectionRegionsToEndOfHardLine(const SP<TextBufferView>& view, bool extend);
// To the end of the row on the screen, and from there to that of the line. At the beginning of a line the caret goes
// to and fro between the first character of its text and the margin.
void shiftSelectionRegionsToBeginningOfVirtualLine(const SP<TextBufferView>& view, bool extend);
void shiftSelectionRegionsToEndOfVirtualLine(const SP<TextBufferView>& view, bool extend);

// The same for one position. Those for virtual lines answer with a caret, since its xpos says in which row it stands.
int64_t _shiftTextPointByLineBoundary(const SP<TextBufferView>& view, int64_t pos, bool forward);
int64_t _shiftTextPointToBracket(const SP<TextBufferView>& view, int64_t pos, bool forceOuter);
SelectionRegion _shiftTextPointToBeginningOfVirtualLine(const SP<TextBufferView>& view, int64_t pos, double xpos,
                                                        bool smart);
SelectionRegion _shiftTextPointToEndOfVirtualLine(const SP<TextBufferView>& view, int64_t pos, double xpos,
                                                  bool toHardEnd);
