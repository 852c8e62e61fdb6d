#pragma once

#include "px/detail/io_scheduler.h"
#include "px/file_system.h"

// The disk, through a scheduler of its own.
class default_file_system : public px_file_system
{
public:
    default_file_system(work_queue* main_queue, int workers, int window) : scheduler(main_queue, workers, window) {}

    void read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max,
                   int priority) override;
    void stat_file(const_substring path, std::unique_ptr<stat_file_callback> callback, int priority) override;
    void stream_file(const_substring path, uint64_t offset, uint64_t length, uint64_t chunk_size,
                     std::unique_ptr<stream_file_callback> callback, int priority) override;
    void scan_single_dir(const_substring path, std::unique_ptr<scan_single_dir_callback> callback,
                         int priority) override;
    void scan_dir(const_substring dir, const_substring wildcard, bool recursive,
                  std::unique_ptr<scan_dir_callback> callback, int priority) override;

    io_scheduler* get_io_scheduler() override { return &scheduler; }

private:
    template <class Request, class... Args>
    void submit(int priority, Args&&... args);

    io_scheduler scheduler;
};
