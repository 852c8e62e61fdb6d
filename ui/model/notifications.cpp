#include "ui/model/notifications.h"

#include "base/callback_list.h"
#include "px/main_queue.h"

namespace
{

std::map<std::string, callback_list<const value&>> g_notification_listeners;

} // namespace

void subscribe_to_notifications(const void* owner, const char* name, std::function<void(const value&)> callback)
{
    g_notification_listeners[name].add(owner, std::move(callback));
}

void unsubscribe_from_notifications(const void* owner)
{
    for (auto& [name, listeners] : g_notification_listeners)
        listeners.remove(owner);
}

void post_notification(const char* name, const value& data)
{
    g_notification_listeners[name].call(data);
}

void post_async_notification(const char* name, value data)
{
    px_set_timeout([name = std::string(name), data = std::move(data)] { post_notification(name.c_str(), data); }, 0);
}
