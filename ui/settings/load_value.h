// Key maps, menus and themes: one value made of the files that all packages have under one name.
#pragma once

#include "ui/settings/catalogue.h"
#include "ui/settings/error.h"
#include "ui/settings/value.h"

class load_value_callback
{
public:
    virtual ~load_value_callback() = default;
    // Called once, on the main thread, with a record for each file that did not parse. The value may be taken apart.
    virtual void value_loaded(const_substring name, value& combined, const std::vector<error>& errors) = 0;
};

// Reads the files of that name and their platform variants in the background. A single file gives its value as it is.
// Otherwise their arrays are joined in package order: by merge_trees when merge is set, else end to end.
// Without any file the callback gets an empty array before this returns. A load cannot be cancelled.
void load_and_merge_value(const_substring name, bool merge, const catalogue* packages, px_file_system* fs,
                          std::unique_ptr<load_value_callback> callback);
