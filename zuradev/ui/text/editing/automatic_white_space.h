// Indentation that the editor has inserted by itself. For as long as a caret stays on its line it follows what is typed
// there, and it goes again when the line is left blank. The view keeps track of it in the region set "autows".
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Inserts the character. A line feed brings the indentation of its line along. Answers how many characters came.
int64_t insertCharacterWithAutoIndent(const SP<TextBufferView>& view, int64_t pos, wchar_t c);
// Has the indentation of a line, from its start, count as automatic.
void markAutomaticWhiteSpace(const SP<TextBufferView>& view, SelectionRegion indentation);
// Has the white space at the position no longer count as automatic. To be called for the end of an inserted text, which
// takes the mark of an empty indentation along.
void keepWhiteSpaceAt(const SP<TextBufferView>& view, int64_t pos);

// Forgets the lines that the selection has left, and empties those that are blank. Whatever edits text for the user
// calls it.
void trimAutomaticWhiteSpace(const SP<TextBufferView>& view);
// The same after the carets have only moved, by key or by mouse. It waits while there is something to redo, or the text
// is saved: an edit would cost the user that, which is too much for a look around.
void trimAfterMotion(const SP<TextBufferView>& view);
// Indents the other lines anew, unless the user has changed their indentation.
void updateIndentation(const SP<TextBufferView>& view);
