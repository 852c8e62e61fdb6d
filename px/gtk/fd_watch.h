#pragma once

#include <glib.h>

#include <functional>

// Calls a function from the loop while a descriptor is readable or writable, or has failed. The function may destroy
// the watch, as the last thing that it does.
class fd_watch
{
public:
    fd_watch(int fd, GIOCondition condition, std::function<void()> on_ready);
    fd_watch(const fd_watch&) = delete;
    fd_watch& operator=(const fd_watch&) = delete;
    ~fd_watch() { g_source_remove(source_id); }

private:
    unsigned source_id;
};
