// Named events with a value, from any code to whoever has subscribed. They are delivered on the main thread.
#pragma once

#include "ui/settings/value.h"

#include <functional>

void subscribe_to_notifications(const void* owner, const char* name, std::function<void(const value&)> callback);
// Removes all of the owner's callbacks, also from a delivery that is under way.
void unsubscribe_from_notifications(const void* owner);

// Calls the subscribers at once, in the order in which they subscribed.
void post_notification(const char* name, const value& data);
// Calls those who are subscribed on the next turn of the main loop. The only one here that any thread may call.
void post_async_notification(const char* name, value data);
