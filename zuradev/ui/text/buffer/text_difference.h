// Finds out how little of a text has changed, so that a reload leaves the rest where it is.
#pragma once

#include "zuradev/ui/text/buffer/compact_character_buffer.h"
#include "zuradev/ui/text/selection/selection_region.h"

#include <functional>
#include <vector>

// A place where a new text differs from the old one.
struct TextChange
{
    SelectionRegion old;   // where it was, in the old text
    SelectionRegion fresh; // and where it is, in the new one
    CompactCharacterBuffer erased;
    // Where the new text is longer, how much of that joins the word before it, as a semicolon does. The rest begins
    // with a blank. Behind a blank it is all of it.
    int64_t joined;
};

// Gives out stretches of a text, which may be too long to be held twice.
struct TextToCompare
{
    int64_t size;
    std::function<std::wstring(SelectionRegion)> substr;
};

// The changes in text order. Lines that both texts have stay whole, and so do words in between, whatever blanks are
// around them.
std::vector<TextChange> compareTexts(const TextToCompare& old, const TextToCompare& fresh);
