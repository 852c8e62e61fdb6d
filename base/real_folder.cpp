#include "base/real_folder.h"

#include "base/file.h"
#include "base/path.h"

#include <filesystem>

std::string real_folder(const std::string& path)
{
    namespace fs = std::filesystem;
    std::error_code failure;
    const fs::path folder = fs::weakly_canonical(fs::path(follow_links(path.c_str())).parent_path(), failure);
    if (folder.empty())
        return fs::path(path).parent_path();
    const fs::path below_home = folder.lexically_relative(fs::canonical(convert_from_native_path("~"), failure));
    if (below_home.empty() || *below_home.begin() == "..")
        return folder;
    return below_home == "." ? "~" : "~" / below_home;
}
