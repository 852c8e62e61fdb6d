// Files without blocking. Every result is delivered twice: to an async_ operation on the one I/O callback thread, for
// expensive work that touches nothing of the main thread, and then to a main_ operation on the main thread.
// What the operations are given is valid only during the call.
#pragma once

#include "base/file.h"

#include <memory>
#include <vector>

class io_scheduler;

// data is null when the file could not be read or was too long.
class read_file_callback
{
public:
    virtual ~read_file_callback() = default;
    virtual void async_file_read(const_substring path, const unsigned char* data, uint64_t size) = 0;
    virtual void main_file_read(const_substring path, const unsigned char* data, uint64_t size) = 0;
};

class stat_file_callback
{
public:
    virtual ~stat_file_callback() = default;
    virtual void async_stat_file(const_substring path, bool found, const file_info& info) = 0;
    virtual void main_stat_file(const_substring path, bool found, const file_info& info) = 0;
};

// Called for every chunk, in order. There is at least one, which is empty when there was nothing to read.
class stream_file_callback
{
public:
    virtual ~stream_file_callback() = default;
    virtual void async_stream_file(const_substring path, const unsigned char* data, uint64_t size, uint64_t position,
                                   uint64_t file_length) = 0;
    virtual void main_stream_file(const_substring path, const unsigned char* data, uint64_t size, uint64_t position,
                                  uint64_t file_length) = 0;
};

// The entries have their own names and come in the order of their inodes; a folder that cannot be read has none.
class scan_single_dir_callback
{
public:
    virtual ~scan_single_dir_callback() = default;
    virtual void async_scan_single_dir(const_substring path, const std::vector<file_info>& entries) = 0;
    virtual void main_scan_single_dir(const_substring path, const std::vector<file_info>& entries) = 0;
};

// The entries have full paths and are sorted by them, with case ignored.
class scan_dir_callback
{
public:
    virtual ~scan_dir_callback() = default;
    // Called on a worker thread for every folder of a recursive scan; false keeps the scan out of it.
    virtual bool filter_scan_dir(const file_info* folder) = 0;
    virtual void async_scan_dir(const_substring dir, const std::vector<file_info>& entries) = 0;
    virtual void main_scan_dir(const_substring dir, const std::vector<file_info>& entries) = 0;
};

// Any thread may ask, also from within a callback. A request cannot be cancelled: its callback is always called, never
// from within the request itself, and is then destroyed on the main thread. Priorities run from 0 (first) to 7.
class px_file_system
{
public:
    virtual ~px_file_system() = default;

    virtual void read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max,
                           int priority) = 0;
    virtual void stat_file(const_substring path, std::unique_ptr<stat_file_callback> callback, int priority) = 0;
    // A length of 0 reads to the end of the file.
    virtual void stream_file(const_substring path, uint64_t offset, uint64_t length, uint64_t chunk_size,
                             std::unique_ptr<stream_file_callback> callback, int priority) = 0;
    virtual void scan_single_dir(const_substring path, std::unique_ptr<scan_single_dir_callback> callback,
                                 int priority) = 0;
    virtual void scan_dir(const_substring dir, const_substring wildcard, bool recursive,
                          std::unique_ptr<scan_dir_callback> callback, int priority) = 0;

    virtual io_scheduler* get_io_scheduler() = 0;
};
