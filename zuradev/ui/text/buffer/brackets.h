// Finds brackets that belong together. A mask is made of the bits of BracketKind.
#pragma once

#include "zuradev/ui/text/selection/selection_region.h"

class NameFilter;
class TokenStorage;

// From the opening bracket of the innermost pair around or at the position to behind the closing one, or (0, 0).
// Only characters within that distance count, and only those whose scope passes the filter.
SelectionRegion extractBrackets(TokenStorage& text, NameFilter& filter, int64_t position, unsigned mask, int distance);

// Opening less closing brackets, in any scope or in those that pass the filter. Unless that is 0, *where receives the
// bracket that accounts for it.
int countBrackets(TokenStorage& text, SelectionRegion region, unsigned mask, int64_t* where,
                  NameFilter* filter = nullptr);
