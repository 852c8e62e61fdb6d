#include "px/gtk/kept_typing.h"

#include "base/unicode.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/native_window.h"
#include "px/input_client.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

struct kept_typing
{
    std::weak_ptr<px_input_client> text;
    std::vector<event_ptr> keys;
};

// Never destroyed, like the windows.
auto& g_for_unread_texts = *new std::vector<kept_typing>;
auto& g_past_dialogs = *new kept_typing;

auto find_kept_for(const px_input_client* text)
{
    return std::ranges::find_if(g_for_unread_texts,
                                [=](const kept_typing& kept) { return kept.text.lock().get() == text; });
}

// Without the window's input method, which is busy with what is in front.
std::vector<px_event_t> compose(const std::vector<event_ptr>& keys)
{
    std::vector<px_event_t> typed;
    const auto on_commit = +[](GtkIMContext*, const char* text, std::vector<px_event_t>* out) {
        for (const char *cursor = text, *end = text + strlen(text); cursor < end;)
            out->push_back({ .type = px_event_type::character, .character = { next_code_point(&cursor, end) } });
    };
    const c_ptr<GtkIMContext, g_object_unref> composer(gtk_im_context_simple_new());
    g_signal_connect(composer.get(), "commit", G_CALLBACK(on_commit), &typed);
    for (const event_ptr& key : keys)
        if (is_shortcut(key->key) || !gtk_im_context_filter_keypress(composer.get(), &key->key))
            typed.push_back({ .type = px_event_type::key, .key = translate_key(key->key) });
    return typed;
}

void insert_before(std::deque<event_ptr>* later, std::vector<event_ptr> keys)
{
    later->insert(later->begin(), std::move_iterator(keys.begin()), std::move_iterator(keys.end()));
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

void keep_for_unread_text(px_input_client* text, const GdkEvent& key)
{
    auto kept = find_kept_for(text);
    if (kept == g_for_unread_texts.end())
        kept = g_for_unread_texts.insert(kept, { text->lifetime(), {} });
    kept->keys.emplace_back(gdk_event_copy(&key));
}

bool px_has_typing_waiting(const px_input_client* text)
{
    return find_kept_for(text) != g_for_unread_texts.end();
}

bool is_typing_waiting()
{
    return std::ranges::any_of(g_for_unread_texts, [](const kept_typing& kept) { return !kept.text.expired(); });
}

void keep_past_dialogs(px_input_client* text, const GdkEvent& key)
{
    if (g_past_dialogs.text.lock().get() != text)
        g_past_dialogs = { text->lifetime(), {} };
    g_past_dialogs.keys.emplace_back(gdk_event_copy(&key));
}

void type_past_dialogs()
{
    const kept_typing kept = std::exchange(g_past_dialogs, {});
    px_input_client* text = kept.text.lock().get();
    if (!text || text != focused_text())
        return;
    if (text->takes_keys())
        return text->take_typing(compose(kept.keys));
    for (const event_ptr& key : kept.keys)
        keep_for_unread_text(text, *key);
}

void return_typing(std::deque<event_ptr>* keys)
{
    if (!g_past_dialogs.keys.empty() && !gtk_grab_get_current() && !is_dialog_open())
    {
        kept_typing kept = std::exchange(g_past_dialogs, {});
        if (!kept.text.expired() && kept.text.lock().get() == focused_text())
            insert_before(keys, std::move(kept.keys));
    }

    const auto is_due = [](const kept_typing& kept) {
        const auto text = kept.text.lock();
        return !text || text->takes_keys();
    };
    for (;;)
    {
        const auto due = std::ranges::find_if(g_for_unread_texts, is_due);
        if (due == g_for_unread_texts.end())
            return;
        kept_typing kept = std::move(*due);
        g_for_unread_texts.erase(due);
        px_input_client* text = kept.text.lock().get();
        if (text && text == text_in_front())
            insert_before(keys, std::move(kept.keys));
        else if (text)
            text->take_typing(compose(kept.keys));
    }
}
