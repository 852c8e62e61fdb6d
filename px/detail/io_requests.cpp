#include "px/detail/io_requests.h"

#include "base/directory_scan.h"
#include "base/guarded.h"
#include "base/log.h"

namespace
{
struct read_file_result : path_result<read_file_callback>
{
    using path_result::path_result;
    void run_async() override { request->callback->async_file_read(request->path, data.get(), size); }
    void run_main() override { request->callback->main_file_read(request->path, data.get(), size); }

    std::unique_ptr<unsigned char[]> data;
    uint64_t size = 0;
};

struct stat_file_result : path_result<stat_file_callback>
{
    using path_result::path_result;
    void run_async() override { request->callback->async_stat_file(request->path, found, info); }
    void run_main() override { request->callback->main_stat_file(request->path, found, info); }

    bool found = false;
    file_info info;
};

struct listing
{
    static constexpr size_t block_size = 64 * 1024;

    memory_arena arena{ block_size }; // of the names
    std::vector<file_info> entries;
};

struct scan_single_dir_result : path_result<scan_single_dir_callback>, listing
{
    using path_result::path_result;
    void run_async() override { request->callback->async_scan_single_dir(request->path, entries); }
    void run_main() override { request->callback->main_scan_single_dir(request->path, entries); }
};

struct scan_dir_result : path_result<scan_dir_callback>, listing
{
    using path_result::path_result;
    void run_async() override { request->callback->async_scan_dir(request->path, entries); }
    void run_main() override { request->callback->main_scan_dir(request->path, entries); }
};

struct stream_file_result : path_result<stream_file_callback>
{
    using path_result::path_result;
    void run_async() override
    {
        request->callback->async_stream_file(request->path, data.get(), size, position, file_length);
    }
    void run_main() override
    {
        request->callback->main_stream_file(request->path, data.get(), size, position, file_length);
    }

    std::unique_ptr<unsigned char[]> data;
    uint64_t size = 0;
    uint64_t position = 0;
    uint64_t file_length = 0;
};

bool ask_filter(const file_info* folder, void* callback)
{
    return guarded([&] { return static_cast<scan_dir_callback*>(callback)->filter_scan_dir(folder); });
}

// Null unless there are that many bytes, and more than none.
std::unique_ptr<unsigned char[]> read_chunk(int file, uint64_t size)
{
    if (size == 0)
        return nullptr;
    auto data = std::make_unique_for_overwrite<unsigned char[]>(size);
    return read_fully(file, data.get(), size) == int64_t(size) ? std::move(data) : nullptr;
}
} // namespace

bool read_file_request::run(io_worker* worker)
{
    auto result = std::make_unique<read_file_result>(this);
    unsigned char* data = nullptr;
    uint64_t size = 0;
    // A file that is too large for the memory counts as unreadable.
    if (guarded([&] { return read_file(path.c_str(), max, &data, &size); }))
    {
        result->data.reset(data);
        result->size = size;
    }
    worker->post_result(std::move(result));
    return true;
}

bool stat_file_request::run(io_worker* worker)
{
    auto result = std::make_unique<stat_file_result>(this);
    result->found = stat_file(path.c_str(), &result->info);
    worker->post_result(std::move(result));
    return true;
}

bool scan_single_dir_request::run(io_worker* worker)
{
    auto result = std::make_unique<scan_single_dir_result>(this);
    scan_single_dir(path, &result->entries, &result->arena);
    worker->post_result(std::move(result));
    return true;
}

bool scan_dir_request::run(io_worker* worker)
{
    auto result = std::make_unique<scan_dir_result>(this);
    if (recursive)
        log_helper() << "scanning " << path;
    scan_dir(path, wildcard, recursive, ask_filter, callback.get(), &result->entries, &result->arena);
    if (recursive)
        log_helper() << "scanned " << path;
    worker->post_result(std::move(result));
    return true;
}

void stream_file_request::open()
{
    file = open_regular_file(path.c_str(), &file_length);
    if (!file)
        position = file_length = 0;

    const bool inside = position < file_length && lseek(file.get(), off_t(position), SEEK_SET) >= 0;
    const uint64_t available = inside ? file_length - position : 0;
    if (remaining == 0 || remaining > available)
        remaining = available;
}

bool stream_file_request::run(io_worker* worker)
{
    if (!file)
        open();

    const uint64_t wanted = std::min(chunk_size, remaining);
    auto result = std::make_unique<stream_file_result>(this);
    result->data = guarded([&] { return read_chunk(file.get(), wanted); });
    result->size = result->data ? wanted : 0;
    result->position = position;
    result->file_length = file_length;

    position += result->size;
    remaining = result->data ? remaining - wanted : 0;
    worker->post_result(std::move(result));
    return remaining == 0;
}
