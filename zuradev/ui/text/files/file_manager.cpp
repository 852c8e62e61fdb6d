#include "zuradev/ui/text/files/file_manager.h"

#include "zuradev/core/string_util.h"

namespace zevur
{

FileManager::FileWatch::~FileWatch()
{
    if (alive())
        instance()->removeFileWatch(id);
}

void FileManagerImpl::addFileSystem(const std::wstring& prefix, std::unique_ptr<FileSystem> fs)
{
    mounts.push_back({ prefix.ends_with(L'/') ? prefix : prefix + L'/', std::move(fs) });
    std::ranges::stable_sort(mounts, std::greater(), [](const auto& mount) { return mount.prefix.size(); });
}

// The first mount whose prefix fits, and those that fit directly after it.
std::span<const FileManagerImpl::FileSystemMountPoint>
FileManagerImpl::fileSystemsForName(const std::wstring& name) const
{
    const auto fits = [&](const FileSystemMountPoint& mount) { return name.starts_with(mount.prefix); };
    const auto first = std::ranges::find_if(mounts, fits);
    return { first, std::find_if_not(first, mounts.end(), fits) };
}

SP<MemoryBlock> FileManagerImpl::load(const std::wstring& name)
{
    for (const auto& mount : fileSystemsForName(name))
        if (SP<MemoryBlock> block = mount.fs->load(mount.relative(name)))
            return block;
    return {};
}

void FileManagerImpl::recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                                       std::vector<std::wstring>& out)
{
    for (const auto& mount : fileSystemsForName(dir))
    {
        std::vector<std::wstring> names;
        mount.fs->recurseFindFiles(mount.relative(dir), wildcard, names);
        for (const std::wstring& name : names)
            out.push_back(mount.prefix + name);
    }
    std::ranges::sort(out);
    out.erase(std::ranges::unique(out).begin(), out.end());
}

std::wstring FileManagerImpl::getRealPath(const std::wstring& name)
{
    std::wstring firstPlace;
    for (const auto& mount : fileSystemsForName(name))
    {
        const std::wstring relative = mount.relative(name);
        const std::wstring path = mount.fs->getRealPath(relative);
        if (!path.empty() && mount.fs->fileExists(relative))
            return path;
        if (firstPlace.empty())
            firstPlace = path;
    }
    return firstPlace;
}

unsigned FileManagerImpl::addFileWatch(const std::wstring& pattern, unsigned reasons, WatchCallback callback,
                                       void* data)
{
    watches.add(data, { ++last_watch_id, pattern, reasons, callback, data });
    return last_watch_id;
}

void FileManagerImpl::removeFileWatch(unsigned id)
{
    watches.remove_if([id](const WatchData& watch) { return watch.id == id; });
}

void FileManagerImpl::notifyChangedFile(const std::wstring& name, WatchCallbackReason reason)
{
    watches.for_each([&](const WatchData& watch) {
        if ((watch.reasons & reason) && wildcardMatchIgnoreCase(watch.pattern, name))
            watch.callback(name, reason, watch.data);
    });
}

} // namespace zevur
