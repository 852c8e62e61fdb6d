// The operations of px_file_system as requests for a scheduler.
#pragma once

#include "px/detail/io_scheduler.h"
#include "px/file_system.h"

// A request about one path, and who hears of it.
template <class Callback>
class path_request : public io_request
{
public:
    path_request(const_substring path, std::unique_ptr<Callback> callback)
        : path(path.str()), callback(std::move(callback))
    {}

    const std::string path;
    const std::unique_ptr<Callback> callback;
};

// A result of a path_request.
template <class Callback>
class path_result : public result_helper
{
public:
    explicit path_result(path_request<Callback>* request) : request(request) {}

protected:
    const SP<path_request<Callback>> request;
};

class read_file_request : public path_request<read_file_callback>
{
public:
    read_file_request(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max)
        : path_request(path, std::move(callback)), max(max)
    {}
    bool run(io_worker* worker) override;

private:
    const uint64_t max;
};

class stat_file_request : public path_request<stat_file_callback>
{
public:
    using path_request::path_request;
    bool run(io_worker* worker) override;
};

class scan_single_dir_request : public path_request<scan_single_dir_callback>
{
public:
    using path_request::path_request;
    bool run(io_worker* worker) override;
};

class scan_dir_request : public path_request<scan_dir_callback>
{
public:
    scan_dir_request(const_substring dir, std::unique_ptr<scan_dir_callback> callback, const_substring wildcard,
                     bool recursive)
        : path_request(dir, std::move(callback)), wildcard(wildcard.str()), recursive(recursive)
    {}
    bool run(io_worker* worker) override;

private:
    const std::string wildcard;
    const bool recursive;
};

// Reads one chunk in each step.
class stream_file_request : public path_request<stream_file_callback>
{
public:
    stream_file_request(const_substring path, std::unique_ptr<stream_file_callback> callback, uint64_t offset,
                        uint64_t length, uint64_t chunk_size)
        : path_request(path, std::move(callback)), chunk_size(chunk_size), position(offset), remaining(length)
    {}
    bool run(io_worker* worker) override;

private:
    void open();

    const uint64_t chunk_size;
    uint64_t position;
    uint64_t remaining;
    uint64_t file_length = 0;
    unique_fd file;
};
