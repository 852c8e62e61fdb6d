// What an input method is still composing. It is real text, marked at every caret, until the composition ends; the
// result then comes as typing. Each step is an undo group of its own.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Null while nothing is being composed.
const SelectionSet* marked_regions(const SP<TextBufferView>& view);

// Puts the text in the place of the marked text, or else of the selections, and selects a part of each copy, counted
// from its start. The empty text ends the composition.
void compose(const SP<TextBufferView>& view, zevur::usubstring text, SelectionRegion selected);

// Deletes the marked text.
void discard_composition(const SP<TextBufferView>& view);
