// Blocking operations on single files. Where one answers false, errno tells why.
#pragma once

#include "base/string_buffer.h"
#include "base/unique_fd.h"

#include <atomic>
#include <cstdint>
#include <cstdio>

// The most that is read of a settings file, a menu, a project or a cache.
constexpr uint64_t max_settings_file_size = 16 * 1024 * 1024;

struct file_info
{
    static constexpr uint32_t directory = 1;
    static constexpr uint32_t hidden = 4; // the name begins with "."; only listings set it

    bool is_directory() const { return (flags & directory) != 0; }

    const_substring name;
    int64_t size = -1;
    int64_t mtime = -1; // microseconds since 1970
    uint64_t inode = 0;
    int64_t device = 0;
    uint32_t flags = 0;
    bool is_link = false; // only scan_single_dir sets it
};

// All of these follow symbolic links. The name in out views the path.
bool stat_file(const char* path, file_info* out);
// The same for a path that is relative to an open folder.
bool stat_file_at(int directory_fd, const char* path, file_info* out);
int64_t file_write_time(const char* path); // or -1
int64_t file_size(const char* path);       // or -1
bool directory_exists(const char* path);
bool file_exists(const char* path); // false also for a directory

// Where the links at the end of a path lead, also when nothing is there yet. Empty when a link cannot be read.
std::string follow_links(const char* path);

bool create_dir(const char* path);
bool rename_file(const char* from, const char* to);
bool delete_file(const char* path);

// Empty when it cannot be read.
std::string get_current_directory();
void set_current_directory(const char* path);

// No child process inherits the file.
FILE* utf8_fopen(const char* path, const char* mode);
// The length of the file, whose position then is at the start.
int64_t flength(FILE* file);

// Opens a file for reading and tells its size. A folder, a pipe or a device is refused, without blocking.
unique_fd open_regular_file(const char* path, uint64_t* size);
// Reads until n bytes are there or the file ends, and answers how many; -1 on failure.
int64_t read_fully(int fd, void* out, size_t n);
[[nodiscard]] bool write_fully(int fd, const void* data, size_t n);

// Reads a whole regular file of at most max bytes. A failure leaves out untouched, and *data null.
[[nodiscard]] bool read_file(const char* path, string_buffer* out, uint64_t max);
[[nodiscard]] bool read_file(const char* path, std::string* out, uint64_t max);
// The caller frees *data with delete[].
[[nodiscard]] bool read_file(const char* path, uint64_t max, unsigned char** data, uint64_t* size);

// Replaces a file through a file_writer: a failure leaves the old one whole, and says why in *reason.
[[nodiscard]] bool write_file(const char* path, const void* data, uint64_t n, std::string* reason = nullptr);
// The same for what nobody has asked to be written: a link in the file's place is replaced, never followed.
[[nodiscard]] bool write_file_unasked(const char* path, const void* data, uint64_t n, std::string* reason = nullptr);
// Called, on any thread, with each file that these two have written. Null until somebody sets it.
extern std::atomic<void (*)(const char* path)> g_on_file_written;

// Replaces a file that can be made anew, without waiting for the disk. Also fails when a link or a ".." is on the way
// from the folder to the file.
[[nodiscard]] bool write_cache_below(const char* folder, const_substring name, const void* data, uint64_t n);

// Makes a write beyond the system's limit on file sizes fail, as on a full disk, instead of ending the program.
void survive_file_size_limit();

// The system's words for an error number, such as "Permission denied".
std::string system_error_text(int error_number);
