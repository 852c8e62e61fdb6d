#pragma once

#include "px/dialogs.h"

class memory_arena;

// Appends the kinds of files for the open and save dialogs: the grammars that have extensions, sorted by name.
void build_file_type_map(px_file_filters* out, memory_arena* arena);

// Has the user choose files of these kinds, beginning in the virtual current directory. None when they cancel.
std::vector<std::string> ask_for_files(px_window_t* parent, unsigned further_flags = 0);
