// Changes the text of a map in place. A value has no room for comments and keeps no order, so writing the map anew
// would lose both.
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/value.h"

// Appends the text, which must parse and be that of a map, with as few changes as make it hold these members. New ones
// come last. Every comment stays: those inside a member that is changed or removed move in front of its place.
void write_edited_map(const_substring text, const value_map& members, string_buffer* out);
