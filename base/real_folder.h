#pragma once

#include <string>

// The folder in which a write to the path would put its file, also when that is not there yet: without links, and with
// "~" for the home folder, which may itself be a link, or move to another disk. Where links cannot be followed, as in a
// circle, it is the one that the path names.
std::string real_folder(const std::string& path);
