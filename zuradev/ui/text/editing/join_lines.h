#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Joins every line that the selection touches with the next, by one blank; by none after an opening bracket or a quote.
void joinLines(const SP<TextBufferView>& view);
