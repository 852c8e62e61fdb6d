#pragma once

#include "application/sheet/sheet.h"

class memory_arena;

// What goto anything asks of its window.
class goto_anything_file_handler
{
public:
    struct file_entry
    {
        const_substring display; // both lie in the arena
        const_substring path;    // empty for a document without a file
        SP<sheet> open_sheet;    // null unless it is a tab of the focused group
    };

    // Appends the focused group's tabs, the one used before the current first, and then the folders' other files.
    virtual void extract_files(std::vector<file_entry>* out, memory_arena* arena) = 0;

    // Between these two calls, selecting a tab does not change the order of use.
    virtual void begin_select() = 0;
    virtual void end_select() = 0;

    virtual void select_file(sheet* open_sheet) = 0;
    virtual void select_file(const_substring path, bool preview) = 0;

    // Makes a word that has been chosen the text to find, so that "find_next" goes on from there.
    virtual void set_find_pattern(const std::string& pattern) = 0;

protected:
    ~goto_anything_file_handler() = default;
};
