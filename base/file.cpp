#include "base/file.h"

#include "base/file_writer.h"
#include "base/log.h"

#include <climits>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <system_error>

std::atomic<void (*)(const char* path)> g_on_file_written = nullptr;

namespace
{

constexpr size_t max_directory_length = 4096;

// Reads the file into the bytes that make_room gives for its size.
template <class MakeRoom>
bool read_whole_file(const char* path, uint64_t max, MakeRoom make_room)
{
    uint64_t size = 0;
    const unique_fd file = open_regular_file(path, &size);
    if (!file)
        return false;
    if (size > max)
    {
        errno = EFBIG;
        return false;
    }

    const int64_t count = read_fully(file.get(), make_room(size), size);
    if (count >= 0 && uint64_t(count) < size)
        errno = EIO;
    return count == int64_t(size);
}

bool write_whole_file(file_writer& writer, const char* path, const void* data, uint64_t n, std::string* reason)
{
    writer.write(data, n);
    if (!writer.commit())
    {
        if (reason)
            *reason = writer.failure();
        return false;
    }
    if (const auto tell = g_on_file_written.load())
        tell(path);
    return true;
}

} // namespace

bool stat_file(const char* path, file_info* out)
{
    return stat_file_at(AT_FDCWD, path, out);
}

bool stat_file_at(int directory_fd, const char* path, file_info* out)
{
    // The empty path stands for the open file itself.
    const int flags = directory_fd == AT_FDCWD ? 0 : AT_EMPTY_PATH;
    struct stat status;
    if (fstatat(directory_fd, path, &status, flags) != 0)
        return false;
    *out = {
        .name = path,
        .size = status.st_size,
        // Unsigned, since a file may claim any date at all.
        .mtime = int64_t(uint64_t(status.st_mtim.tv_sec) * 1'000'000 + uint64_t(status.st_mtim.tv_nsec) / 1000),
        .inode = status.st_ino,
        .device = int64_t(status.st_dev),
        .flags = S_ISDIR(status.st_mode) ? file_info::directory : 0,
    };
    return true;
}

int64_t file_write_time(const char* path)
{
    file_info info;
    return stat_file(path, &info) ? info.mtime : -1;
}

int64_t file_size(const char* path)
{
    file_info info;
    return stat_file(path, &info) ? info.size : -1;
}

bool directory_exists(const char* path)
{
    file_info info;
    return stat_file(path, &info) && info.is_directory();
}

bool file_exists(const char* path)
{
    file_info info;
    return stat_file(path, &info) && !info.is_directory();
}

std::string follow_links(const char* path)
{
    constexpr int max_links = 40;
    std::filesystem::path reached = path;
    for (int i = 0; i < max_links; ++i)
    {
        char next[PATH_MAX];
        const ssize_t size = readlink(reached.c_str(), next, sizeof next);
        if (size < 0)
            return errno == EINVAL || errno == ENOENT ? reached.string() : "";
        reached = reached.parent_path() / std::string_view(next, size_t(size));
    }
    errno = ELOOP;
    return "";
}

bool create_dir(const char* path)
{
    return mkdir(path, 0777) == 0;
}

bool rename_file(const char* from, const char* to)
{
    return std::rename(from, to) == 0;
}

bool delete_file(const char* path)
{
    return unlink(path) == 0;
}

std::string get_current_directory()
{
    char path[max_directory_length];
    return getcwd(path, sizeof path) ? path : "";
}

void set_current_directory(const char* path)
{
    if (chdir(path) != 0)
        log_helper() << "chdir failed";
}

FILE* utf8_fopen(const char* path, const char* mode)
{
    return std::fopen(path, (std::string(mode) + "e").c_str());
}

int64_t flength(FILE* file)
{
    const int64_t length = fseeko(file, 0, SEEK_END) == 0 ? ftello(file) : -1;
    std::rewind(file);
    return length;
}

unique_fd open_regular_file(const char* path, uint64_t* size)
{
    unique_fd file(open(path, O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    struct stat status;
    if (!file || fstat(file.get(), &status) != 0)
        return {};
    if (!S_ISREG(status.st_mode))
    {
        errno = S_ISDIR(status.st_mode) ? EISDIR : ENOTSUP;
        return {};
    }
    *size = uint64_t(status.st_size);
    return file;
}

int64_t read_fully(int fd, void* out, size_t n)
{
    size_t done = 0;
    while (done < n)
    {
        const ssize_t count = TEMP_FAILURE_RETRY(read(fd, static_cast<char*>(out) + done, n - done));
        if (count < 0)
            return -1;
        if (count == 0)
            break;
        done += size_t(count);
    }
    return int64_t(done);
}

bool write_fully(int fd, const void* data, size_t n)
{
    for (size_t done = 0; done < n;)
    {
        const ssize_t count = TEMP_FAILURE_RETRY(write(fd, static_cast<const char*>(data) + done, n - done));
        if (count <= 0)
            return false;
        done += size_t(count);
    }
    return true;
}

bool read_file(const char* path, std::string* out, uint64_t max)
{
    std::string contents;
    const auto make_room = [&](uint64_t size) {
        contents.resize(size);
        return contents.data();
    };
    if (!read_whole_file(path, max, make_room))
        return false;
    *out = std::move(contents);
    return true;
}

bool read_file(const char* path, string_buffer* out, uint64_t max)
{
    std::string contents;
    if (!read_file(path, &contents, std::min<uint64_t>(max, INT32_MAX)))
        return false;
    out->clear();
    out->append(contents);
    return true;
}

bool read_file(const char* path, uint64_t max, unsigned char** data, uint64_t* size)
{
    std::unique_ptr<unsigned char[]> block;
    const auto make_room = [&](uint64_t length) {
        block = std::make_unique_for_overwrite<unsigned char[]>(length);
        *size = length;
        return block.get();
    };
    const bool complete = read_whole_file(path, max, make_room);
    *data = complete ? block.release() : nullptr;
    if (!complete)
        *size = 0;
    return complete;
}

bool write_file(const char* path, const void* data, uint64_t n, std::string* reason)
{
    file_writer writer(path);
    return write_whole_file(writer, path, data, n, reason);
}

bool write_file_unasked(const char* path, const void* data, uint64_t n, std::string* reason)
{
    file_writer writer(path, file_writer::not_through_links());
    return write_whole_file(writer, path, data, n, reason);
}

bool write_cache_below(const char* folder, const_substring name, const void* data, uint64_t n)
{
    const std::filesystem::path path = std::filesystem::path(name.str()).relative_path();
    unique_fd reached(open(folder, O_PATH | O_DIRECTORY | O_CLOEXEC));
    for (const std::filesystem::path& step : path.parent_path())
        reached = unique_fd(
            step == ".." ? -1 : openat(reached.get(), step.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!reached)
        return false;

    // The path is that of the folder which has been reached, whatever has its name by now.
    const std::string target = "/proc/self/fd/" + std::to_string(reached.get()) + '/' + path.filename().string();
    file_writer writer(target.c_str(), file_writer::not_through_links());
    writer.leave_unsynced();
    return writer.write(data, n) && writer.commit();
}

void survive_file_size_limit()
{
    // The programs that this one starts would inherit an order to ignore the signal, but no handler.
    std::signal(SIGXFSZ, [](int) {});
}

std::string system_error_text(int error_number)
{
    return std::generic_category().message(error_number);
}
