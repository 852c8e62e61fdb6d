// What the loaders of grammars, colour schemes and language metadata ask of the file manager.
#pragma once

#include "zuradev/ui/text/files/file_manager.h"

// Where an engine path lies on the disk. One that begins with "/" is a real path already. Any other that is not served,
// such as one that leads out of the packages, gives the empty path.
std::wstring toNativePath(const std::wstring& path);

// The engine paths of the files in all packages whose name matches, sorted.
std::vector<std::wstring> findPackageFiles(const std::wstring& wildcard);

// One time for each engine path, and the given stand-in for a file that cannot be examined.
std::vector<long long> modificationTimes(const std::vector<std::wstring>& paths, long long unknown);

// The callback runs for as long as the result is held.
[[nodiscard]] SP<zevur::FileManager::FileWatch> watchFiles(const std::wstring& pattern, unsigned reasons,
                                                           zevur::FileManager::WatchCallback callback, void* data);
