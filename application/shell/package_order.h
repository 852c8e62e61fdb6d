#pragma once

#include "base/path.h"

// The order in which packages override each other: "Default" first, "User" last, the others by name between them.
inline int compare_package_names(const_substring a, const_substring b)
{
    const auto rank = [](const_substring name) { return name == "Default" ? -1 : name == "User" ? 1 : 0; };
    return rank(a) != rank(b) ? rank(a) - rank(b) : compare_path(a, b);
}
