// Paths as wide text, with "/" between their components. Any thread may use these.
#pragma once

#include "base/path.h"
#include "zuradev/core/usubstring.h"

#include <string>

namespace zevur
{

// Views into a path. One trailing "/" is ignored, and a leading dot belongs to the name.
path_parts<usubstring> decompose(usubstring path);
usubstring branch_path(usubstring path);
usubstring leaf_name(usubstring path);
usubstring base_name(usubstring path);
usubstring extension(usubstring path);
// All extensions: "tar.gz" of "x.tar.gz". Without one, an empty view at the end of the path.
usubstring leftmost_extension(usubstring path);

// Replaces or adds the extension, which is given without its dot. The empty path stays empty.
std::wstring with_extension(usubstring path, usubstring extension);

// Questions to the disk. For a file that cannot be examined the number is -1 and the answer false.
bool fileExists(const std::wstring& path);
bool fileSize(const std::wstring& path, long long& size);
bool fileWriteTime(const std::wstring& path, long long& stamp);

} // namespace zevur
