// Operations on the tags of HTML and XML.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Inserts at every caret the end tag of the innermost element that is open there.
void closeTag(const SP<TextBufferView>& view);
// Folds the attributes of all tags in the document.
void foldTagAttributes(const SP<TextBufferView>& view);
