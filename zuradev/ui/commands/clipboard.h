// Moves text between a view and the desktop's clipboards.
#pragma once

#include "px/clipboard.h"
#include "zuradev/ui/text/editing/view_fwd.h"

// Copies the selected texts with a line feed between them or, when there are only carets, their whole lines. Answers
// the number of characters; with none the clipboard stays as it is.
uint32_t copySelection(const SP<TextBufferView>& view, px_clipboard_t clipboard);

// Copies to the general clipboard, and erases what it has copied.
void cutSelection(const SP<TextBufferView>& view);

// Pastes at these regions, which may be the view's own. Whole lines go in above the line of each; as many lines as
// there are regions are dealt out among them. With indent the text takes the indentation of its new place, and without
// allow_newlines only its first line comes. An empty document also takes the text's language and kind of indentation.
void pasteClipboard(const SP<TextBufferView>& view, const SelectionSet& sel, px_clipboard_t clipboard, bool indent,
                    bool allow_newlines);
