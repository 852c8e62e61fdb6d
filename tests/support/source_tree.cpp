#include "tests/support/source_tree.h"

std::string source_tree_path(std::string_view relative)
{
    return CORVANE_SOURCE_DIR "/" + std::string(relative);
}

std::string built_package_path(std::string_view package)
{
    return CORVANE_BUILT_PACKAGES "/" + std::string(package);
}
