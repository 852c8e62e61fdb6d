// What becomes of a document when another program has done something to its file.
#pragma once

#include "base/file.h"

#include <optional>

enum class file_state
{
    as_read, // or as saved
    changed,
    gone,    // or changed and closed to the user, as some programs make their files
    growing, // changed, and not yet whole
};

enum class text_state
{
    clean,   // the file held it when it was last read or saved
    unsaved, // only the document holds it
    in_use,  // it is being read, or an edit is under way
};

enum class file_response
{
    none,
    reload,
    ask,
    look_again,
};

file_response response_to(file_state file, text_state text);

// Compares the file as it is now, if it is there, with what the document knows of it. This may block.
file_state examine_change(const char* path, const std::optional<file_info>& known, const std::optional<file_info>& now);
