#pragma once

#include <string>
#include <string_view>

// The full path of a file of this project, such as "packages/Text".
std::string source_tree_path(std::string_view relative);

// The folder with those files of a package that the build makes. Most packages have none.
std::string built_package_path(std::string_view package);
