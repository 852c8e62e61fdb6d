#pragma once

#include "base/callback_list.h"
#include "zuradev/core/singleton.h"
#include "zuradev/ui/text/files/memory_block.h"

#include <span>
#include <string>
#include <vector>

namespace zevur
{

class FileSystem;

// Serves engine paths such as "Packages/C++/C.tmLanguage" from the file systems that are mounted under their prefixes,
// and tells watchers when these files change. It takes no lock: file systems are mounted at start-up, any thread may
// then load and ask for real paths, and all the rest belongs to the main thread.
class FileManager : public Singleton<FileManager>
{
public:
    enum WatchCallbackReason : unsigned
    {
        Modified = 1,
        Created = 2,
        Deleted = 4,
    };
    static constexpr unsigned AnyReason = Modified | Created | Deleted;

    using WatchCallback = void (*)(const std::wstring& name, WatchCallbackReason reason, void* data);

    // Removes a watch when its last holder lets go.
    class FileWatch : public ref_counted
    {
    public:
        explicit FileWatch(unsigned id) : id(id) {}
        ~FileWatch() override;

    private:
        unsigned id;
    };

    virtual ~FileManager() = default;

    // The prefix gets a "/" at its end unless it has one.
    virtual void addFileSystem(const std::wstring& prefix, std::unique_ptr<FileSystem> fs) = 0;

    // Null when nothing is mounted there or the file cannot be read.
    virtual SP<MemoryBlock> load(const std::wstring& name) = 0;
    // Adds the engine paths of all files whose name matches, in the whole of the file systems that serve dir.
    // Afterwards out is sorted and has no duplicates.
    virtual void recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                                  std::vector<std::wstring>& out) = 0;
    // Where the file is or would be on the disk; empty when nothing is mounted there.
    virtual std::wstring getRealPath(const std::wstring& name) = 0;

    // The pattern sees the whole engine path and ignores case, and its "*" also matches "/". Ids count up from 1.
    virtual unsigned addFileWatch(const std::wstring& pattern, unsigned reasons, WatchCallback callback,
                                  void* data) = 0;
    virtual void removeFileWatch(unsigned id) = 0;
    // Calls the watches that match, in the order of their ids.
    virtual void notifyChangedFile(const std::wstring& name, WatchCallbackReason reason) = 0;
};

// What is mounted in the file manager. Names are relative to the prefix of the mount.
class FileSystem
{
public:
    using Action = std::pair<std::wstring, FileManager::WatchCallbackReason>;

    virtual ~FileSystem() = default;

    virtual SP<MemoryBlock> load(const std::wstring& name) = 0;
    // Appends the names of the files that match.
    virtual void recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                                  std::vector<std::wstring>& out) = 0;
    virtual bool fileExists(const std::wstring& name) = 0;
    virtual std::wstring getRealPath(const std::wstring& name) = 0;
    // Appends the changes that a file system has collected instead of announcing them.
    virtual void extractNewActions(std::vector<Action>&) {}
};

class FileManagerImpl : public FileManager
{
public:
    void addFileSystem(const std::wstring& prefix, std::unique_ptr<FileSystem> fs) override;

    SP<MemoryBlock> load(const std::wstring& name) override;
    void recurseFindFiles(const std::wstring& dir, const std::wstring& wildcard,
                          std::vector<std::wstring>& out) override;
    std::wstring getRealPath(const std::wstring& name) override;

    unsigned addFileWatch(const std::wstring& pattern, unsigned reasons, WatchCallback callback, void* data) override;
    void removeFileWatch(unsigned id) override;
    void notifyChangedFile(const std::wstring& name, WatchCallbackReason reason) override;

private:
    struct FileSystemMountPoint
    {
        std::wstring relative(const std::wstring& name) const { return name.substr(prefix.size()); }

        std::wstring prefix;
        std::unique_ptr<FileSystem> fs;
    };

    struct WatchData
    {
        unsigned id;
        std::wstring pattern;
        unsigned reasons;
        WatchCallback callback;
        void* data;
    };

    std::span<const FileSystemMountPoint> fileSystemsForName(const std::wstring& name) const;

    std::vector<FileSystemMountPoint> mounts; // longest prefix first
    tagged_list<WatchData> watches;
    unsigned last_watch_id = 0;
};

} // namespace zevur
