// What counts as a word for completion. A hyphen belongs to one, even where it is a separator, but never begins it.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// False outside the text.
bool is_word_char(const SP<TextBufferView>& view, int64_t position);

// What has been typed of the word that ends at the position, or goes on there.
SelectionRegion word_region_before(const SP<TextBufferView>& view, int64_t position);
std::wstring word_before(const SP<TextBufferView>& view, int64_t position);
// The whole word, with the rest behind the position.
std::wstring word_around(const SP<TextBufferView>& view, int64_t position);

// "$" of "$name", and nothing of "name".
zevur::usubstring strip_trailing_word(const SP<TextBufferView>& view, zevur::usubstring text);
// "name" of "$name" and of "--name".
zevur::usubstring strip_leading_separators(const SP<TextBufferView>& view, zevur::usubstring text);
