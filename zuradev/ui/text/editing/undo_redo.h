// Steps through the history of the document, which scroll to the selection that they bring back. None works inside an
// action, so their commands must open none.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

void undo(const SP<TextBufferView>& view);
void redo(const SP<TextBufferView>& view);
// These also stop at the steps that only changed the selection.
void softUndo(const SP<TextBufferView>& view);
void softRedo(const SP<TextBufferView>& view);
