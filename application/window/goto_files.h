// The files that goto anything offers, and the texts by which it finds them.
#pragma once

#include "application/overlay/goto_anything_file_handler.h"
#include "ui/settings/catalogue.h"

struct folder_files
{
    // Each with the name that the project gives its folder, which may be empty.
    std::vector<std::pair<const catalogue::file*, const_substring>> files;
    bool several_folders = false; // then a file's text begins with its folder
};

// Appends the tabs, which are given in their order of use, with the current one last; then the files that are not among
// them. A tab whose file lies in a folder takes that file's text.
void list_goto_files(const std::vector<sheet*>& tabs, const folder_files& folders,
                     std::vector<goto_anything_file_handler::file_entry>* out, memory_arena* arena);
