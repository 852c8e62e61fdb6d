#include "px/detail/default_file_system.h"

#include "px/detail/io_requests.h"

template <class Request, class... Args>
void default_file_system::submit(int priority, Args&&... args)
{
    scheduler.submit_request(new Request(std::forward<Args>(args)...), priority);
}

void default_file_system::read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max,
                                    int priority)
{
    submit<read_file_request>(priority, path, std::move(callback), max);
}

void default_file_system::stat_file(const_substring path, std::unique_ptr<stat_file_callback> callback, int priority)
{
    submit<stat_file_request>(priority, path, std::move(callback));
}

void default_file_system::stream_file(const_substring path, uint64_t offset, uint64_t length, uint64_t chunk_size,
                                      std::unique_ptr<stream_file_callback> callback, int priority)
{
    submit<stream_file_request>(priority, path, std::move(callback), offset, length, chunk_size);
}

void default_file_system::scan_single_dir(const_substring path, std::unique_ptr<scan_single_dir_callback> callback,
                                          int priority)
{
    submit<scan_single_dir_request>(priority, path, std::move(callback));
}

void default_file_system::scan_dir(const_substring dir, const_substring wildcard, bool recursive,
                                   std::unique_ptr<scan_dir_callback> callback, int priority)
{
    submit<scan_dir_request>(priority, dir, std::move(callback), wildcard, recursive);
}
