// What the operations that edit at many places have in common.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// A copy in the order in which to edit, so that no edit moves a region that is still to come.
std::vector<SelectionRegion> lastToFirst(const SelectionSet& regions);

// Opens the folds that join one of these lines to others, before single lines are edited. Carets may get out of sight.
void unfoldLines(const SP<TextBufferView>& view, const SelectionSet& lines);

// Inserts the text before the region and then erases that, so that a snippet field which it fills stays open.
// Answers how many characters came.
int64_t typeOver(TextBuffer& buffer, SelectionRegion region, zevur::usubstring text);
// Erases the region and then inserts the text, so that all positions in it end up behind the text.
int64_t exchangeText(TextBuffer& buffer, SelectionRegion region, zevur::usubstring text, bool raw);

// To be called after typing and deleting. Settles the automatic white space, and scrolls to the carets.
void finishTyping(const SP<TextBufferView>& view);
