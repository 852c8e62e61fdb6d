#pragma once

#include "px/file_system.h"

// Passes every request on to another file system, which outlives it. A subclass steps in for one kind of request.
class forwarding_file_system : public px_file_system
{
public:
    explicit forwarding_file_system(px_file_system* inner) : inner(inner) {}

    void read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max,
                   int priority) override
    {
        inner->read_file(path, std::move(callback), max, priority);
    }
    void stat_file(const_substring path, std::unique_ptr<stat_file_callback> callback, int priority) override
    {
        inner->stat_file(path, std::move(callback), priority);
    }
    void stream_file(const_substring path, uint64_t offset, uint64_t length, uint64_t chunk_size,
                     std::unique_ptr<stream_file_callback> callback, int priority) override
    {
        inner->stream_file(path, offset, length, chunk_size, std::move(callback), priority);
    }
    void scan_single_dir(const_substring path, std::unique_ptr<scan_single_dir_callback> callback,
                         int priority) override
    {
        inner->scan_single_dir(path, std::move(callback), priority);
    }
    void scan_dir(const_substring dir, const_substring wildcard, bool recursive,
                  std::unique_ptr<scan_dir_callback> callback, int priority) override
    {
        inner->scan_dir(dir, wildcard, recursive, std::move(callback), priority);
    }
    io_scheduler* get_io_scheduler() override { return inner->get_io_scheduler(); }

private:
    px_file_system* inner;
};
