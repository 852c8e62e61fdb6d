// Finds the tags of HTML and XML, by the scopes that the grammar gives their punctuation.
#pragma once

#include "zuradev/ui/text/selection/selection_region.h"

class TokenStorage;

struct tag_data
{
    SelectionRegion region; // with its punctuation
    SelectionRegion name;
    bool closing = false;
    bool selfClosing = false; // it ends with a slash, or is a void element of HTML
};

// The nearest tag in that direction, within the limit.
bool scanTag(TokenStorage& text, int64_t position, bool forward, int64_t limit, tag_data* tag);

// The opening tag of the element around the position and, unless close is null, its closing tag. A limit of 0 is none.
// A closing tag at the position counts as inside its element, unless it is to be ignored.
bool extractTag(TokenStorage& text, int64_t position, int64_t limit, tag_data* open, tag_data* close,
                bool ignoreTagAtPosition);
