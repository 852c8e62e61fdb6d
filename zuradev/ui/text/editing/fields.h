// Stepping through the fields of the snippets that have been inserted into a view.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

bool hasPrevField(const SP<TextBufferView>& view);
bool hasNextField(const SP<TextBufferView>& view);

// Both select the field, if there is one. Reaching the last ends the snippet.
void nextField(const SP<TextBufferView>& view);
void prevField(const SP<TextBufferView>& view);
void clearFields(const SP<TextBufferView>& view);

// Selects the field set that has just become current, and lets it grow with what is typed.
void enterCurrentField(const SP<TextBufferView>& view);
