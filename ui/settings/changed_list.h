#pragma once

#include "ui/settings/value.h"

// Makes the changes to the target that lead from `before` to `after`, for a list that others edit too. Entries are told
// apart by their values alone, so the order of `after` counts only when nobody else has touched the list.
value_array with_changed_entries(const value_array& target, const value_array& before, const value_array& after);
