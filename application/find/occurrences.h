// Finds the other occurrences of the text that is selected.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

#include <optional>

// A longer text does not become the text to find, since fields and histories have no room for it.
constexpr int64_t longest_text_to_find = 10'000;

// The last selected region or, if that is a caret, the word there. Nothing for blanks alone, nor for a text that is too
// long, which the status bar reports.
std::optional<SelectionRegion> text_under_caret(const SP<TextBufferView>& view);

// Answers false when the selection has no carets.
bool expand_carets_to_words(const SP<TextBufferView>& view);

// The flags of find_replace.h with which to search for other occurrences. If all selected regions are whole words, only
// whole words count, as in the outlines that the view draws. Whoever began with a part of a word thus goes on so.
unsigned flags_for_occurrences(const SP<TextBufferView>& view, const SelectionSet& selected);

// Adds the next occurrence of the text of `last`, a selected region, to the selection, and shows it. The search goes
// round the end of the document. With skip, `last` leaves the selection.
std::optional<SelectionRegion> add_next_occurrence(const SP<TextBufferView>& view, SelectionRegion last, bool skip);
