// Erasing text at the selections.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Erases what is selected.
void collapseSelectionRegions(const SP<TextBufferView>& view);
// The same, and scrolls to the carets.
void deleteCharacters(const SP<TextBufferView>& view);

// Both erase what is selected or, when there are only carets, the character or the fold beside each. With tabStopDelete
// an indentation of spaces goes back to the last tab stop, if the document's settings ask for that.
void leftDeleteCharacters(const SP<TextBufferView>& view, bool tabStopDelete);
void rightDeleteCharacters(const SP<TextBufferView>& view);
