#include "base/file_writer.h"

#include "base/clock.h"
#include "base/file.h"

#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <vector>

namespace
{

constexpr int max_links = 40;
constexpr int max_name_attempts = 100;
constexpr size_t copy_chunk_size = 256 * 1024;
constexpr size_t max_attribute_size = 64 * 1024;

// Unlike realpath, this also follows a link to a file that is not there yet.
std::string follow_links(std::filesystem::path path)
{
    std::error_code no_link;
    for (int i = 0; i < max_links; ++i)
    {
        const std::filesystem::path next = read_symlink(path, no_link);
        if (no_link)
            break;
        path = path.parent_path() / next;
    }
    return path;
}

std::string folder_of(const std::filesystem::path& path)
{
    return path.has_parent_path() ? path.parent_path() : ".";
}

std::string system_temporary_folder()
{
    const char* folder = std::getenv("TMPDIR");
    return folder && *folder ? folder : "/tmp";
}

bool is_regular(const unique_fd& file)
{
    struct stat status;
    return fstat(file.get(), &status) == 0 && S_ISREG(status.st_mode);
}

// Not so for a file that was reached through /proc after it lost its name, or by a link that has changed since.
bool is_regular_file_at(const unique_fd& file, const std::string& path)
{
    struct stat opened, named;
    return fstat(file.get(), &opened) == 0 && S_ISREG(opened.st_mode) && lstat(path.c_str(), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}

bool has_other_names(const unique_fd& file)
{
    struct stat status;
    return fstat(file.get(), &status) == 0 && status.st_nlink > 1;
}

// Devices, pipes and some file systems have nothing to sync, and say so.
bool sync_file(const unique_fd& file)
{
    return fsync(file.get()) == 0 || errno == EINVAL || errno == ENOTSUP;
}

// Access lists and labels live here. What the system does not let us copy is no reason to give up the rename.
void copy_extended_attributes(const unique_fd& from, const unique_fd& to)
{
    // The list that a new file inherits from its folder may admit people whom the old file kept out.
    fremovexattr(to.get(), "system.posix_acl_access");
    if (flistxattr(from.get(), nullptr, 0) <= 0)
        return;
    std::vector<char> names(max_attribute_size), contents(max_attribute_size);
    const ssize_t names_size = flistxattr(from.get(), names.data(), names.size());
    for (const char* name = names.data(); name - names.data() < names_size; name += std::strlen(name) + 1)
        if (const ssize_t size = fgetxattr(from.get(), name, contents.data(), contents.size()); size >= 0)
            fsetxattr(to.get(), name, contents.data(), size_t(size), 0);
}

// The owner comes first, since a change of owner clears the set-id bits.
bool take_over_attributes(const unique_fd& from, const unique_fd& to)
{
    struct stat old;
    if (fstat(from.get(), &old) != 0 || fchown(to.get(), old.st_uid, old.st_gid) != 0)
        return false;
    copy_extended_attributes(from, to);
    return fchmod(to.get(), old.st_mode & ALLPERMS) == 0;
}

bool copy_contents(const unique_fd& from, const unique_fd& to)
{
    std::vector<char> chunk(copy_chunk_size);
    for (;;)
    {
        const int64_t count = read_fully(from.get(), chunk.data(), chunk.size());
        if (count <= 0)
            return count == 0;
        if (!write_fully(to.get(), chunk.data(), size_t(count)))
            return false;
    }
}

// Finds out that the disk is full before the first byte of the old contents is overwritten.
bool reserve_room(const unique_fd& file, uint64_t size)
{
    return size == 0 || fallocate(file.get(), FALLOC_FL_KEEP_SIZE, 0, off_t(size)) == 0 ||
           (errno != ENOSPC && errno != EDQUOT && errno != EFBIG);
}

} // namespace

file_writer::file_writer(const char* path) : target_path(follow_links(path))
{
    if (!open_target(path))
    {
        fail();
        return;
    }
    if ((!target || is_regular_file_at(target, target_path)) && create_temporary(folder_of(target_path)))
        return;

    in_place = true;
    if (!target || !create_temporary(system_temporary_folder()))
        fail();
}

file_writer::~file_writer()
{
    const int pending = errno;
    if (!temporary_path.empty())
        delete_file(temporary_path.c_str());
    errno = pending;
}

bool file_writer::write(const void* data, size_t n)
{
    return !failed() && (write_fully(temporary.get(), data, n) || fail());
}

bool file_writer::commit()
{
    if (failed())
        return false;

    if (target && !in_place)
        in_place = has_other_names(target) || !take_over_attributes(target, temporary);
    if (!sync_file(temporary) || !temporary.close())
        return fail();

    if (!in_place && rename_into_place())
        return true;
    // A file that is a mount point, as in containers, refuses only the rename itself.
    return target ? copy_into_place() : fail();
}

bool file_writer::open_target(const char* path)
{
    // A pipe without a reader must not block the opening, but one with a reader may block the writing.
    target = unique_fd(open(path, O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    return target ? fcntl(target.get(), F_SETFL, 0) == 0 : errno == ENOENT;
}

bool file_writer::create_temporary(const std::string& folder)
{
    // Nobody else may read the contents of an existing file before the copy has that file's rights.
    const mode_t mode = target ? 0600 : 0666;
    for (int attempt = 0; attempt < max_name_attempts; ++attempt)
    {
        const std::string path = folder + "/.corvane-" + std::to_string(timestamp_now()) + ".tmp";
        temporary = unique_fd(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
        if (temporary)
            temporary_path = path;
        if (temporary || errno != EEXIST)
            break;
    }
    return bool(temporary);
}

bool file_writer::rename_into_place()
{
    if (!rename_file(temporary_path.c_str(), target_path.c_str()))
        return false;
    temporary_path.clear();

    // The file is whole either way; this only makes the new one the survivor of a power cut.
    if (const unique_fd folder{ open(folder_of(target_path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) })
        sync_file(folder);
    return true;
}

bool file_writer::copy_into_place()
{
    uint64_t size = 0;
    const unique_fd source = open_regular_file(temporary_path.c_str(), &size);
    const bool regular = is_regular(target);
    if (source && (!regular || reserve_room(target, size)) && copy_contents(source, target) &&
        (!regular || ftruncate(target.get(), off_t(size)) == 0) && sync_file(target) && target.close())
        return true;

    fail();
    failure_ += " (the new contents are in " + std::exchange(temporary_path, {}) + ")";
    return false;
}

bool file_writer::fail()
{
    failure_ = system_error_text(errno);
    return false;
}
