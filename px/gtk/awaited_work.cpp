#include "px/gtk/awaited_work.h"

#include "px/awaited_work.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/kept_typing.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <algorithm>
#include <utility>
#include <vector>

struct awaited_work
{
    const std::weak_ptr<px_input_client> text;
    const std::function<void()> stop;
    std::vector<event_ptr> keys;
};

namespace
{

// Never destroyed, like the windows.
auto& g_awaited = *new std::vector<awaited_work*>;

} // namespace

px_awaited_work::px_awaited_work(px_input_client* text, std::function<void()> stop)
    : work(new awaited_work{ text ? text->lifetime() : std::weak_ptr<px_input_client>(), std::move(stop), {} })
{
    g_awaited.push_back(work.get());
}

px_awaited_work::~px_awaited_work()
{
    std::erase(g_awaited, work.get());
}

void px_awaited_work::release_keys()
{
    const std::vector<event_ptr> keys = std::exchange(work->keys, {});
    if (const auto text = work->text.lock())
        for (const event_ptr& key : keys)
            keep_for_unread_text(text.get(), *key);
    px_set_timeout(deliver_early_keys, 0);
}

bool keep_for_awaited_work(const GdkEvent& key)
{
    const bool types = key.type == GDK_KEY_PRESS && !key.key.is_modifier;
    px_input_client* const text = types ? text_in_front() : nullptr;
    if (!text)
        return false;
    const auto awaited =
        std::ranges::find_if(g_awaited, [=](awaited_work* work) { return work->text.lock().get() == text; });
    if (awaited == g_awaited.end())
        return false;
    if (key.key.keyval != GDK_KEY_Escape)
        (*awaited)->keys.emplace_back(gdk_event_copy(&key));
    else if (const std::function<void()> stop = (*awaited)->stop) // a copy, since it deletes its work
        stop();
    return true;
}
