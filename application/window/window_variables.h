// What "$packages", "${file_path}" and their like stand for in the paths of commands and in builds.
#pragma once

#include "base/substring.h"

#include <map>

class edit_window;

// All variables by name. Those of the file and of the project are missing while the window has none.
std::map<std::string, std::string> extract_variables(const edit_window& source);

// A text that does not parse stays as it is.
std::string expand_variables(const edit_window& source, const_substring text);
