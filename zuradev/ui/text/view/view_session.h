// A selection set in a session file: [[anchor, caret], ...].
#pragma once

#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/selection/selection_set.h"

value to_value(const SelectionSet& set);

// Replaces the set, and passes over every element that is no pair of numbers.
bool from_value(const value& v, SelectionSet* out);
