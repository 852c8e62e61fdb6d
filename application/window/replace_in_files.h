#pragma once

#include "application/window/edit_window.h"

struct search_outcome;

// The flags are those of find_replace.h.
struct replacement
{
    std::wstring find_text;
    std::wstring replace_text;
    unsigned flags;
};

// Asks once, and then opens each file that a search has found behind the present tab, and replaces in it. Nothing is
// saved.
void replace_in_files(const SP<edit_window::reference>& window, const search_outcome& found, const replacement& change);
