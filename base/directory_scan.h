// Blocking listings of folders. Names are copied into the caller's arena; what cannot be opened lists nothing.
#pragma once

#include "base/file.h"
#include "base/memory_arena.h"

#include <vector>

// Appends the entries of one folder under their own names, in the order of their inodes. One that cannot be examined,
// such as a dangling link, has size and stamp -1.
void scan_single_dir(const_substring dir, std::vector<file_info>* out, memory_arena* arena);

// Appends the entries whose name matches, under their full paths, then sorts all of out by cmp_file_info. A recursive
// scan enters every folder once, unless there is a filter and it answers false.
void scan_dir(const_substring dir, const_substring wildcard, bool recursive, bool (*filter)(const file_info*, void*),
              void* context, std::vector<file_info>* out, memory_arena* arena);

bool cmp_inode(const file_info& a, const file_info& b);
// Compares the names, in the order of path_less.
bool cmp_file_info(const file_info& a, const file_info& b);
