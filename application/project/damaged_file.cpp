#include "application/project/damaged_file.h"

#include "base/file.h"
#include "base/path.h"

#include <cerrno>

bool set_damaged_file_aside(const std::string& path, std::string* outcome)
{
    std::string kept = path + ".damaged";
    for (int number = 2; file_write_time(kept.c_str()) != -1; number++)
        kept = path + ".damaged " + std::to_string(number);

    const bool renamed = rename_file(path.c_str(), kept.c_str());
    *outcome =
        renamed ? "It has been kept as " + display_path(kept) : "It could not be renamed: " + system_error_text(errno);
    return renamed;
}
