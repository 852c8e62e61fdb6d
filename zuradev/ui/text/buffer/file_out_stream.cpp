#include "zuradev/ui/text/buffer/file_out_stream.h"

#include "base/real_folder.h"
#include "px/system_services.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>

namespace
{

// Whether only the administrator can rename what is in a folder. From a sticky one, each takes only what is theirs. The
// group's rights are also the most that an access list gives to anybody.
bool keepsItsEntries(const struct stat& folder)
{
    return (folder.st_mode & S_ISVTX) || !(folder.st_mode & (S_IWGRP | S_IWOTH));
}

// Whoever owns the file or a folder above it, or may write to such a folder, could put another file in its place while
// the user types the password.
bool isOutOfReach(std::filesystem::path path)
{
    for (;; path = path.parent_path())
    {
        struct stat status;
        if (lstat(path.c_str(), &status) != 0 || status.st_uid != 0 ||
            (S_ISDIR(status.st_mode) && !keepsItsEntries(status)))
            return false;
        if (path == path.root_path())
            return true;
    }
}

// The administrator is no help against a full disk, a folder, or a file that its owner has made read-only.
bool needsAdministrator(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) &&
           (status.st_uid != getuid() || status.st_gid != getgid()) && access(path.c_str(), W_OK) != 0 &&
           errno == EACCES;
}

} // namespace

FileOutStream::FileOutStream(const std::string& path, FileRecord& record)
    : path(path), record(record), writer(std::make_unique<file_writer>(path.c_str()))
{
    if (!writer->failed() || !needsAdministrator(path))
        return;
    std::error_code missing;
    destPath = std::filesystem::canonical(path, missing);
    if (isOutOfReach(destPath))
        redirectToTemporaryFile();
}

FileOutStream::~FileOutStream()
{
    if (!tempPath.empty())
        delete_file(tempPath.c_str());
}

bool FileOutStream::finish()
{
    if (!writer->prepare())
        return false;
    // With a change that has been passed over, the user has agreed to replace it, and so what has come since.
    overtaken = !record.passedOver && record.isOutdatedBy(examineFile(path));
    if (overtaken || !writer->commit())
        return false;
    std::optional<file_info> written = writer->written();
    if (!tempPath.empty())
        written = px_administrator_copy_file(tempPath.c_str(), destPath.c_str()) ? examineFile(destPath) : std::nullopt;
    if (written)
        record = { written, real_folder(path) };
    return written.has_value();
}

std::string FileOutStream::failure() const
{
    if (overtaken)
        return "";
    return writer->failed() ? writer->failure() : "It could not be copied into place with administrator rights";
}

// When that cannot be made, the failure of the direct write stands.
void FileOutStream::redirectToTemporaryFile()
{
    constexpr std::string_view suffix = ".txt";
    std::string path = "/tmp/corv tmp XXXXXX" + std::string(suffix);
    if (!unique_fd(mkostemps(path.data(), int(suffix.size()), O_CLOEXEC)))
        return;
    tempPath = path;
    writer = std::make_unique<file_writer>(tempPath.c_str());
}
