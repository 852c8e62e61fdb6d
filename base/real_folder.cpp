#include "base/real_folder.h"

#include "base/file.h"
#include "base/path.h"

#include <fcntl.h>
#include <filesystem>

namespace fs = std::filesystem;

namespace
{

// The one name by which the system knows it, also where case is ignored or its path leads through /proc.
fs::path name_of_folder(const fs::path& path)
{
    const unique_fd folder(open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    std::error_code failure;
    const fs::path name = fs::read_symlink("/proc/self/fd/" + std::to_string(folder.get()), failure);
    return name.empty() ? fs::weakly_canonical(path, failure) : name;
}

std::string seen_from_home(const fs::path& folder)
{
    std::error_code failure;
    const fs::path below_home = folder.lexically_relative(fs::canonical(convert_from_native_path("~"), failure));
    if (below_home.empty() || *below_home.begin() == "..")
        return folder;
    return below_home == "." ? "~" : "~" / below_home;
}

} // namespace

std::string real_folder(const std::string& path)
{
    const fs::path reached = follow_links(path.c_str());
    const bool is_bare_name = !reached.empty() && !reached.has_parent_path();
    const fs::path folder = name_of_folder(is_bare_name ? "." : reached.parent_path());
    return folder.empty() ? fs::path(path).parent_path().string() : seen_from_home(folder);
}
