// Changes the text of a map in place. A value has no room for comments, so writing the map anew would lose them.
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/value.h"

// Both take a text that parses.
bool has_comments(const_substring text);

// Appends the text, which must be that of a map, with as few changes as make it hold these members. New ones come last.
// Every comment stays: those inside a member that is changed or removed move in front of its place.
void write_edited_map(const_substring text, const value_map& members, string_buffer* out);
