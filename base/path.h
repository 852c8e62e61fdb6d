// Paths as UTF-8 text with "/" between their components. Nothing here touches the file system.
#pragma once

#include "base/string_buffer.h"

// Views into a path. One trailing "/" is ignored, and a leading dot belongs to the name.
template <class View>
struct path_parts
{
    View branch;    // "/a/b" of "/a/b/c.txt"
    View leaf;      // "c.txt"
    View base;      // "c"
    View extension; // "txt"

    // Also serves the text engine's wide views.
    static path_parts of(View path)
    {
        if (path.empty())
            return {};
        if (path.back() == '/')
            path = path.substr(0, path.size() - 1);

        const auto* slash = path.rfind('/');
        const View branch(path.begin(), slash ? slash : path.begin());
        const View leaf(slash ? slash + 1 : path.begin(), path.end());

        const auto* dot = leaf.rfind('.');
        if (!dot || dot == leaf.begin())
            return { branch, leaf, leaf, { leaf.end(), leaf.end() } };
        return { branch, leaf, { leaf.begin(), dot }, { dot + 1, leaf.end() } };
    }
};

using decomposed_path = path_parts<const_substring>;

decomposed_path decompose(const_substring path);
const_substring branch_path(const_substring path);
const_substring leaf_name(const_substring path);
const_substring base_name(const_substring path);
const_substring extension(const_substring path);

// Replaces or adds the extension, which is given without its dot. A path without a name gives the empty text.
std::string with_extension(const_substring path, const_substring ext);

// Writes the path into out with "." and ".." resolved. A ".." too many cancels even the root: "/.." gives "".
const_substring compress_path(const_substring path, string_buffer* out);

// The path, taken from base unless it is absolute, with "." and ".." resolved. It never leaves the root.
std::string make_full_path(const_substring base, const_substring path);

// The part of the path below base; the whole path when it does not lie there.
const_substring make_relative_path(const_substring base, const_substring path);

// Orders paths with ASCII case ignored. It is no test of identity: only equal bytes are the same path.
int compare_path(const_substring a, const_substring b);
// The order of compare_path, with the bytes deciding between paths that differ only in case.
bool path_less(const_substring a, const_substring b);

// The path for people, with "~" for the home folder.
std::string display_path(const_substring path);

// A path from the user or for the system. On the way in, a leading "~" becomes the home folder.
std::string convert_from_native_path(const_substring path);
std::string convert_to_native_path(const_substring path);
