#include "ui/settings/startup_cache_fs.h"

#include "px/detail/io_scheduler.h"
#include "ui/settings/forwarding_file_system.h"
#include "ui/settings/startup_cache.h"

namespace
{

// A read that needs no disk. It goes through the scheduler all the same, so that its callback runs where and when that
// of any other read would.
struct cached_read_file_request : io_request
{
    cached_read_file_request(const_substring path, SP<file_data> entry, std::unique_ptr<read_file_callback> callback)
        : path(path.str()), entry(std::move(entry)), callback(std::move(callback))
    {}

    bool run(io_worker* worker) override;

    std::string path;
    SP<file_data> entry;
    std::unique_ptr<read_file_callback> callback;
};

class cached_read_file_result : public result_helper
{
public:
    explicit cached_read_file_result(cached_read_file_request* request) : request(request) {}

    void run_async() override { deliver(&read_file_callback::async_file_read); }
    void run_main() override { deliver(&read_file_callback::main_file_read); }

private:
    void deliver(decltype(&read_file_callback::main_file_read) half) const
    {
        (*request->callback.*half)(request->path, request->entry->bytes(), request->entry->data.size());
    }

    SP<cached_read_file_request> request;
};

bool cached_read_file_request::run(io_worker* worker)
{
    worker->post_result(std::make_unique<cached_read_file_result>(this));
    return true;
}

class caching_read_file_callback : public read_file_callback
{
public:
    caching_read_file_callback(std::unique_ptr<read_file_callback> wrapped, int64_t stamp_before_read)
        : wrapped(std::move(wrapped)), stamp_before_read(stamp_before_read)
    {}

    void async_file_read(const_substring path, const unsigned char* data, uint64_t size) override
    {
        wrapped->async_file_read(path, data, size);
    }
    // Stores first: the last read of a start-up has the cache written and closed from within its callback.
    void main_file_read(const_substring path, const unsigned char* data, uint64_t size) override
    {
        write_to_startup_cache(path, data, size, stamp_before_read);
        wrapped->main_file_read(path, data, size);
    }

private:
    std::unique_ptr<read_file_callback> wrapped;
    int64_t stamp_before_read;
};

class startup_cache_fs : public forwarding_file_system
{
public:
    using forwarding_file_system::forwarding_file_system;

    void read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max,
                   int priority) override
    {
        if (SP<file_data> entry; read_from_startup_cache(path, &entry))
        {
            SP<io_request> request = make_sp<cached_read_file_request>(path, entry, std::move(callback));
            return get_io_scheduler()->submit_request(std::move(request), priority);
        }
        auto caching = std::make_unique<caching_read_file_callback>(std::move(callback), startup_cache_stamp(path));
        forwarding_file_system::read_file(path, std::move(caching), max, priority);
    }
};

} // namespace

std::unique_ptr<px_file_system> create_startup_cache_fs(px_file_system* inner)
{
    return std::make_unique<startup_cache_fs>(inner);
}
