#include "zuradev/ui/text/files/package_files.h"

#include "zuradev/ui/text/files/wide_path.h"

using zevur::FileManager;

std::wstring toNativePath(const std::wstring& path)
{
    if (path.starts_with(L'/'))
        return path;
    return FileManager::alive() ? FileManager::instance()->getRealPath(path) : L"";
}

std::vector<std::wstring> findPackageFiles(const std::wstring& wildcard)
{
    std::vector<std::wstring> paths;
    FileManager::instance()->recurseFindFiles(L"Packages/", wildcard, paths);
    return paths;
}

std::vector<long long> modificationTimes(const std::vector<std::wstring>& paths, long long unknown)
{
    std::vector<long long> times;
    for (const std::wstring& path : paths)
    {
        long long time = 0;
        times.push_back(zevur::fileWriteTime(toNativePath(path), time) ? time : unknown);
    }
    return times;
}

SP<FileManager::FileWatch> watchFiles(const std::wstring& pattern, unsigned reasons,
                                      FileManager::WatchCallback callback, void* data)
{
    return make_sp<FileManager::FileWatch>(FileManager::instance()->addFileWatch(pattern, reasons, callback, data));
}
