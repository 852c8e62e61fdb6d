// Putting text in the place of the selections.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Inserts the text as if it were typed: a line feed brings its indentation along, and the view scrolls to the carets.
void insertAndDecodeCharacters(const SP<TextBufferView>& view, zevur::usubstring text);
// The same, but a caret's new characters take the place of as many others, up to the end of the line.
void overwriteAndDecodeCharacters(const SP<TextBufferView>& view, zevur::usubstring text);

// Replaces each region of the set, which may be the view's own, without indenting anything.
void rawInsertCharacters(const SP<TextBufferView>& view, const SelectionSet& set, zevur::usubstring text);
// When the region is one of the selection's, the new text stays selected. It is clamped to the document.
void replaceCharacters(const SP<TextBufferView>& view, SelectionRegion region, zevur::usubstring text);
