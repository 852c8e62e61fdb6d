#pragma once

#include "ui/settings/catalogue.h"

// Appends the files called "Name.ext" or "Name (Linux).ext" in the order in which they override one another: that of
// the catalogue, and within a folder the plain one first. A name without an extension finds nothing.
// Unless include_user_subfolders is set, the user's package gives "User/Name.ext" and nothing else.
void scan_with_platform_variants(const catalogue* cat, const_substring name, bool include_user_subfolders,
                                 std::vector<const catalogue::file*>* out);

// The path below the packages folder of the user's own file of this name.
std::string user_package_path(const_substring name);
