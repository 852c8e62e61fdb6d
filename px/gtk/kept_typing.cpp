#include "px/gtk/kept_typing.h"

#include "px/gtk/modal_dialog.h"
#include "px/gtk/native_window.h"
#include "px/input_client.h"

#include <algorithm>
#include <iterator>

namespace
{

struct kept_typing
{
    std::weak_ptr<px_input_client> text;
    std::vector<event_ptr> keys;
};

// Never destroyed, like the windows.
auto& g_kept = *new std::vector<kept_typing>;

auto find(const px_input_client* text)
{
    std::erase_if(g_kept, [](const kept_typing& kept) { return kept.text.expired(); });
    return std::ranges::find_if(g_kept, [=](const kept_typing& kept) { return kept.text.lock().get() == text; });
}

} // namespace

px_input_client* focused_text()
{
    px_window_t* window = get_current_window();
    return window ? window->handler->get_input_client() : nullptr;
}

px_input_client* text_in_front()
{
    return gtk_grab_get_current() || is_dialog_open() ? nullptr : focused_text();
}

void keep_typing(px_input_client* text, const GdkEvent& key)
{
    auto kept = find(text);
    if (kept == g_kept.end())
        kept = g_kept.insert(kept, { text->lifetime(), {} });
    kept->keys.emplace_back(gdk_event_copy(&key));
}

bool has_kept_typing(const px_input_client* text)
{
    return find(text) != g_kept.end();
}

void return_typing(std::deque<event_ptr>* keys)
{
    px_input_client* text = g_kept.empty() ? nullptr : text_in_front();
    if (!text || !text->takes_keys())
        return;
    if (const auto kept = find(text); kept != g_kept.end())
    {
        keys->insert(keys->begin(), std::move_iterator(kept->keys.begin()), std::move_iterator(kept->keys.end()));
        g_kept.erase(kept);
    }
}
