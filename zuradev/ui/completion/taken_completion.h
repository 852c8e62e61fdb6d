// A completion that is put in the place of what has been typed. Its undo group is labelled with all of it: a macro or
// "repeat" has no list to take it from.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

struct taken_completion
{
    std::wstring typed; // what it replaces
    std::wstring contents;
    bool is_snippet = false;
};

// The words are in order and do not overlap. There is one before each caret.
void insert_completion(const SP<TextBufferView>& view, const std::vector<SelectionRegion>& words,
                       const taken_completion& taken);
// Replaces what has been typed at those carets where it stands, and only inserts at the others.
void insert_completion(const SP<TextBufferView>& view, const taken_completion& taken);
