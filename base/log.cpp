#include "base/log.h"

#include "base/mutex.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <vector>

bool g_print_debug_output = false;

namespace
{

struct listener_registry
{
    mutex lock;
    std::vector<log_listener*> listeners;
};

// Never destroyed: threads still log while the process ends.
listener_registry& registry()
{
    static auto* instance = new listener_registry;
    return *instance;
}

void notify_log_listeners(const char* text, log_header header)
{
    std::vector<log_listener*> listeners;
    {
        lock_guard guard(registry().lock);
        listeners = registry().listeners;
    }
    for (log_listener* listener : listeners)
        listener->on_message_logged(header, text);
}

void log_without_place(const char* text, log_header header)
{
    if (g_print_debug_output)
        std::fputs(text, stdout);
    notify_log_listeners(text, header);
}

} // namespace

log_helper::log_helper(const char* function, const char* file, int line) : function(function), file(file), line(line) {}

log_helper::~log_helper()
{
    log_message(function, file, line, text.str().c_str());
}

void log_message(const char* function, const char* file, int line, const char* text)
{
    if (!function || !file || !text)
        return;

    if (g_print_debug_output)
    {
        const char* slash = std::strrchr(file, '/');
        char head[128];
        std::snprintf(head, sizeof head, "%s:%-3d %s", slash ? slash + 1 : file, line, function);
        std::printf("%-65s %s\n", head, text);
    }
    notify_log_listeners(text, { function, file, line, false });
}

void log_partial_message(const char* text)
{
    if (text)
        log_without_place(text, { "", "", -1, true });
}

void dprintf(const char* format, ...)
{
    if (!format)
        return;

    char text[4096];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    log_without_place(text, { "", "", -1, false });
}

void register_log_listener(log_listener* listener)
{
    lock_guard guard(registry().lock);
    if (listener && std::ranges::count(registry().listeners, listener) == 0)
        registry().listeners.push_back(listener);
}

void deregister_log_listener(log_listener* listener)
{
    lock_guard guard(registry().lock);
    std::erase(registry().listeners, listener);
}
