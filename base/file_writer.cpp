#include "base/file_writer.h"

#include "base/clock.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/path.h"

#include <algorithm>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <vector>

namespace
{

constexpr std::string_view temporary_prefix = "/.corvane-";
constexpr std::string_view temporary_suffix = ".tmp";
constexpr int max_name_attempts = 100;
constexpr size_t copy_chunk_size = 256 * 1024;
constexpr size_t max_attribute_size = 64 * 1024;

std::string folder_of(const std::filesystem::path& path)
{
    return path.has_parent_path() ? path.parent_path() : ".";
}

std::string system_temporary_folder()
{
    const char* folder = std::getenv("TMPDIR");
    return folder && *folder ? folder : "/tmp";
}

// Whether a step has failed since it is not permitted or not possible here. After any other fault, such as a failing or
// full disk, writing in place would put the old contents at risk.
bool was_refused()
{
    constexpr int refusals[] = { EACCES, EPERM, EROFS, EBUSY, EXDEV, EINVAL, ENOENT, ENOTSUP, ENOSYS };
    return std::ranges::count(refusals, errno) != 0;
}

// The only way to a file without a name.
std::string descriptor_path(const unique_fd& file)
{
    return "/proc/self/fd/" + std::to_string(file.get());
}

bool lock_file(const unique_fd& file)
{
    return file && flock(file.get(), LOCK_EX | LOCK_NB) == 0;
}

// Takes away a temporary file whose writer was killed. Whoever still writes holds the lock. One that has been renamed
// or taken away since it was opened may have left its name to a new one.
bool remove_abandoned(const char* path)
{
    const unique_fd file(open(path, O_WRONLY | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC));
    struct stat opened, named;
    return lock_file(file) && fstat(file.get(), &opened) == 0 && lstat(path, &named) == 0 &&
           opened.st_ino == named.st_ino && opened.st_dev == named.st_dev && delete_file(path);
}

// Until it is locked, a new file looks abandoned to other writers.
bool was_taken_away(const unique_fd& file)
{
    struct stat status;
    return (!lock_file(file) && errno == EWOULDBLOCK) || (fstat(file.get(), &status) == 0 && status.st_nlink == 0);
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
bool take_over_attributes(const unique_fd& from, const struct stat& old, const unique_fd& to)
{
    if (fchown(to.get(), old.st_uid, old.st_gid) != 0)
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
    begin(!target_path.empty() &&
          (open_target(target_path.c_str(), O_NOFOLLOW) || (errno == ENOENT && open_nameless(path))));
}

file_writer::file_writer(const char* path, not_through_links) : target_path(path)
{
    const bool is_open = open_target(path, O_NOFOLLOW) || errno == ENOENT || errno == ELOOP;
    if (target_status.st_nlink > 1)
        forget_target();
    begin(is_open);
}

void file_writer::begin(bool is_open)
{
    if (!is_open || !choose_way() || !create_temporary())
        fail();
}

file_writer::~file_writer()
{
    const int pending = errno;
    if (!temporary_path.empty())
        delete_file(temporary_path.c_str());
    errno = pending;
}

void file_writer::close_to_others()
{
    if (target && target_status.st_uid != geteuid() && geteuid() != 0)
        forget_target();
    if (S_ISREG(target_status.st_mode))
    {
        target_status.st_mode &= ~mode_t(S_IRWXG | S_IRWXO);
        fchmod(target.get(), target_status.st_mode & ALLPERMS);
    }
    if (temporary)
        fchmod(temporary.get(), S_IRUSR | S_IWUSR);
}

bool file_writer::write(const void* data, size_t n)
{
    return !failed() && (write_fully(temporary.get(), data, n) || fail());
}

bool file_writer::prepare()
{
    if (failed())
        return false;
    if (target && !in_place && !take_over_attributes(target, target_status, temporary))
    {
        if (!was_refused())
            return fail();
        in_place = true;
    }
    return finish_temporary() || fail();
}

bool file_writer::commit()
{
    const bool is_prepared = !temporary;
    if (failed() || !(is_prepared || prepare()))
        return false;
    if (in_place)
        return copy_into_place();
    if (rename_into_place())
        return true;

    // A file that is a mount point, as in containers, refuses only the rename itself.
    return target && was_refused() ? copy_into_place() : fail();
}

bool file_writer::open_target(const char* path, int link_flag)
{
    // A pipe without a reader must not block the opening, but one with a reader may block the writing.
    const int flags = O_WRONLY | O_NOCTTY | O_CLOEXEC | link_flag;
    target = unique_fd(open(path, flags | O_NONBLOCK));
    // Only a plain file can be leased to a reader, who gives it up when somebody waits for it.
    if (!target && errno == EWOULDBLOCK)
        target = unique_fd(open(path, flags));
    return target && fcntl(target.get(), F_SETFL, 0) == 0 && fstat(target.get(), &target_status) == 0;
}

// Links in /proc also lead to pipes, and to files that have lost their names. A file with a name has come there only
// now.
bool file_writer::open_nameless(const char* path)
{
    if (!open_target(path, 0))
        return errno == ENOENT;
    if (S_ISREG(target_status.st_mode) && target_status.st_nlink > 0)
        forget_target();
    return true;
}

// From here on there is only its name, which a new file takes over.
void file_writer::forget_target()
{
    target.close();
    target_status = {};
    in_place = false;
}

// The path does not name a file that was reached through /proc after it lost its name.
bool file_writer::choose_way()
{
    temporary_folder = folder_of(target_path);
    if (!target)
        return true;

    struct stat named = {};
    if (lstat(target_path.c_str(), &named) != 0 && errno != ENOENT)
        return false;
    const bool is_replaceable =
        S_ISREG(target_status.st_mode) && target_status.st_dev == named.st_dev && target_status.st_ino == named.st_ino;
    in_place = !is_replaceable || target_status.st_nlink > 1;
    if (!is_replaceable)
        temporary_folder = system_temporary_folder();
    return true;
}

bool file_writer::create_temporary()
{
    if (create_temporary_in(temporary_folder))
        return true;
    if (!target || !was_refused())
        return false;
    in_place = true;
    return create_temporary_in(system_temporary_folder());
}

bool file_writer::create_temporary_in(const std::string& folder)
{
    // Nobody else may read the contents of an existing file before the copy has that file's rights.
    const mode_t mode = target ? 0600 : 0666;
    temporary_folder = folder;
    temporary = unique_fd(open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, mode));
    const bool created =
        (temporary && access(descriptor_path(temporary).c_str(), F_OK) == 0) || name_temporary([&](const char* path) {
            temporary = unique_fd(open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode));
            if (!temporary || !was_taken_away(temporary))
                return bool(temporary);
            errno = EEXIST; // another name will do
            return false;
        });
    if (!created)
        return false;

    claim = unique_fd(fcntl(temporary.get(), F_DUPFD_CLOEXEC, 0));
    lock_file(claim);
    return true;
}

// Each save of a target first tries the same name, so that what kills have left behind does not pile up.
bool file_writer::name_temporary(const std::function<bool(const char* path)>& make_entry)
{
    const uint32_t digest = uint32_t(substring_hash()(leaf_name(target_path)));
    std::string path =
        temporary_folder + std::string(temporary_prefix) + std::to_string(digest) + std::string(temporary_suffix);
    for (int attempt = 0; attempt < max_name_attempts; ++attempt)
    {
        if (make_entry(path.c_str()))
        {
            temporary_path = path;
            return true;
        }
        if (errno != EEXIST)
            break;
        if (attempt > 0 || !remove_abandoned(path.c_str()))
            path = unique_path();
    }
    return false;
}

std::string file_writer::unique_path() const
{
    return temporary_folder + std::string(temporary_prefix) + std::to_string(timestamp_now()) +
           std::string(temporary_suffix);
}

// Devices, pipes and some file systems have nothing to sync, and say so.
bool file_writer::sync(const unique_fd& file) const
{
    return !is_synced || fsync(file.get()) == 0 || errno == EINVAL || errno == ENOTSUP;
}

// A copy that is about to be written in place needs a name too: it is all that is whole if that is cut short.
bool file_writer::finish_temporary()
{
    const auto link_to = [this](const char* path) {
        return linkat(AT_FDCWD, descriptor_path(temporary).c_str(), AT_FDCWD, path, AT_SYMLINK_FOLLOW) == 0;
    };
    return sync(temporary) && note_written(temporary) && (!temporary_path.empty() || name_temporary(link_to)) &&
           temporary.close();
}

bool file_writer::note_written(const unique_fd& file)
{
    return stat_file_at(file.get(), "", &written_);
}

bool file_writer::rename_into_place()
{
    if (!rename_file(temporary_path.c_str(), target_path.c_str()))
        return false;
    temporary_path.clear();

    // The file is whole either way; this only makes the new one the survivor of a power cut.
    if (const unique_fd folder{ open(folder_of(target_path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) })
        sync(folder);
    return true;
}

bool file_writer::copy_into_place()
{
    // From here on the copy may become all that is whole, and no later save may take it away.
    if (const std::string kept = unique_path(); rename_file(temporary_path.c_str(), kept.c_str()))
        temporary_path = kept;

    uint64_t size = 0;
    const unique_fd source = open_regular_file(temporary_path.c_str(), &size);
    const bool regular = S_ISREG(target_status.st_mode);
    if (source && (!regular || reserve_room(target, size)) && copy_contents(source, target) &&
        (!regular || ftruncate(target.get(), off_t(size)) == 0) && note_written(target) && sync(target) &&
        target.close())
        return true;

    fail();
    const std::string kept = std::exchange(temporary_path, {});
    failure_ += " (the new contents are in " + kept + ")";
    return false;
}

bool file_writer::fail()
{
    failure_ = system_error_text(errno);
    return false;
}
