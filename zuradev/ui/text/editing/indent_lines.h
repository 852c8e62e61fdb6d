// Changing the indentation of the selected lines.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Puts the text before every line that is not empty.
void indent(const SP<TextBufferView>& view, zevur::usubstring text);
// Takes a tab away, or the spaces of one.
void unindent(const SP<TextBufferView>& view);

// Indents by the rules of the language. Without singleLine a lone caret stands for the whole document; with it and
// forceIndent, a caret's line that the rules would leave at the margin gets one level.
void reindent(const SP<TextBufferView>& view, bool singleLine, bool forceIndent);
