// A completion that is put in the place of what has been typed. The label of its undo group holds all of it: a macro or
// "repeat" has no list to take it from.
#pragma once

#include "ui/settings/value.h"
#include "zuradev/ui/text/editing/view_fwd.h"

#include <optional>

struct taken_completion
{
    std::vector<SelectionRegion> words; // what it replaces, one before each caret; in order, and without overlaps
    std::wstring typed;                 // the text of the first
    std::wstring contents;
    bool is_snippet = false;
};

void insert_completion(const SP<TextBufferView>& view, const taken_completion& taken);

// Convert it to the arguments of a command, and back. A completion that is made from these replaces what has been typed
// at those carets where it stands, and is only inserted at the others.
value_map completion_to_args(const taken_completion& taken);
std::optional<taken_completion> completion_from_args(const SP<TextBufferView>& view, const value& args);
