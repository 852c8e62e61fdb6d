// From the text that is selected to its other places.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

#include <optional>

// What is longer is searched for only where it is selected, since fields and histories have no room for it.
constexpr int64_t longest_text_to_find = 10'000;

// The last selected region, or the word at its caret. Nothing for blanks alone, nor for a text that is too long, of
// which the status bar tells.
std::optional<SelectionRegion> text_under_caret(const SP<TextBufferView>& view);

// False when the selection has no carets.
bool expand_carets_to_words(const SP<TextBufferView>& view);

// The flags of find_replace.h for the other places of a selected text. Those of a word are what the view outlines when
// it is selected. But whoever has begun with a part of a word goes on so, also after a place where it is a whole one.
unsigned flags_for_occurrences(const SP<TextBufferView>& view, const SelectionSet& selected);

// Also selects the next place of a selected region's text that is not selected yet, going round the end, and shows it.
// With skip, that region then leaves the selection.
std::optional<SelectionRegion> add_next_occurrence(const SP<TextBufferView>& view, SelectionRegion last, bool skip);
