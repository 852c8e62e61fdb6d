// The items of a list that narrows as the user types, prepared once for the many times that they are matched.
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/catalogue.h"

// Three texts of one length, in an arena that belongs to the owner of the entries.
struct filter_entry
{
    const_substring text;        // what is shown
    const_substring filter_text; // what is matched
    const_substring cost;        // a signed byte for each byte: how dear it is to match there
};

filter_entry make_filter_entry(const_substring text, memory_arena* arena, bool lower);

// Appends an entry for each file's path below its root, to be matched in lower case.
void build_entries_from_catalogue_files(const std::vector<const catalogue::file*>& files,
                                        std::vector<filter_entry>* entries, memory_arena* arena);

// These two replace what the buffer held, and answer a view of it.
// The text as it is matched: all white space becomes blanks, or is dropped, and only ASCII letters are lowered.
const_substring preprocess_filter(const_substring text, string_buffer* out, bool lower, bool drop_whitespace);
// The cost of matching each byte: low at the starts of words and in the name of a file, high in folders and late on.
const_substring build_cost_string(const_substring text, string_buffer* out);
