#include "px/gtk/kept_typing.h"

#include "base/unicode.h"
#include "px/awaited_work.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/focus_replay.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/native_window.h"
#include "px/input_client.h"
#include "px/main_queue.h"

#include <algorithm>
#include <iterator>
#include <utility>

struct awaited_work
{
    const std::weak_ptr<px_input_client> text;
    const std::function<void()> stop;
};

namespace
{

struct kept_typing
{
    std::weak_ptr<px_input_client> text;
    std::vector<event_ptr> keys;
    bool is_given_up = false;
};

// Never destroyed, like the windows.
auto& g_awaited = *new std::vector<awaited_work*>;
auto& g_until_ready = *new std::vector<kept_typing>;
auto& g_since_turn = *new std::vector<event_ptr>;

auto find_kept_for(const px_input_client* text)
{
    return std::ranges::find_if(g_until_ready, [=](const kept_typing& kept) { return kept.text.lock().get() == text; });
}

auto find_work_in(const px_input_client* text)
{
    return std::ranges::find_if(g_awaited, [=](const awaited_work* work) { return work->text.lock().get() == text; });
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

void insert_before(std::deque<event_ptr>* later, std::vector<event_ptr> events)
{
    later->insert(later->begin(), std::move_iterator(events.begin()), std::move_iterator(events.end()));
}

void forget_typing(const px_input_client* text)
{
    std::erase_if(g_until_ready, [=](const kept_typing& kept) { return kept.text.lock().get() == text; });
}

px_window_t* window_showing(const px_input_client* text)
{
    const std::vector<window_share> windows = open_windows();
    const auto found = std::ranges::find(windows, text, [](const window_share& w) { return text_in(w.get()); });
    return found != windows.end() ? found->get() : nullptr;
}

// Those of texts that are gone are dropped.
std::vector<kept_typing> take_what_is_due()
{
    std::erase_if(g_until_ready, [](const kept_typing& kept) { return kept.text.expired(); });
    const auto waits = [](const kept_typing& kept) { return !is_ready_for_keys(kept.text.lock().get()); };
    const auto due = std::stable_partition(g_until_ready.begin(), g_until_ready.end(), waits);
    std::vector<kept_typing> taken{ std::make_move_iterator(due), std::make_move_iterator(g_until_ready.end()) };
    g_until_ready.erase(due, g_until_ready.end());
    return taken;
}

// What follows a shortcut that leads elsewhere needs the window of the text, and so the focus for a moment.
void hand_over(kept_typing kept, std::deque<event_ptr>* events)
{
    px_input_client* const text = kept.text.lock().get();
    if (!text)
        return;
    if (text == text_in_front())
        return insert_before(events, std::move(kept.keys));

    px_window_t* const current = get_current_window();
    px_window_t* const window = window_showing(text);
    const auto leaves = [=](const event_ptr& key) { return leads_elsewhere(text, key->key); };
    if (!window || !current || std::ranges::none_of(kept.keys, leaves))
        return text->take_typing(compose(kept.keys));
    kept.keys.insert(kept.keys.begin(), focus_gain(window));
    kept.keys.push_back(focus_gain(current));
    insert_before(events, replay_of(std::move(kept.keys)));
}

} // namespace

px_input_client* text_in(px_window_t* window)
{
    return window ? window->handler->get_input_client() : nullptr;
}

px_input_client* text_in_front()
{
    return gtk_grab_get_current() || is_dialog_open() ? nullptr : text_in(get_current_window());
}

px_awaited_work::px_awaited_work(px_input_client* text, std::function<void()> stop)
    : work(new awaited_work{ text ? text->lifetime() : std::weak_ptr<px_input_client>(), std::move(stop) })
{
    g_awaited.push_back(work.get());
}

px_awaited_work::~px_awaited_work()
{
    if (std::erase(g_awaited, work.get()) > 0)
        forget_typing(work->text.lock().get());
    px_set_timeout(deliver_early_keys, 0);
}

void px_awaited_work::release_keys()
{
    std::erase(g_awaited, work.get());
}

bool px_is_work_awaited(const px_input_client* text)
{
    return text && find_work_in(text) != g_awaited.end();
}

bool is_work_awaited()
{
    return std::ranges::any_of(g_awaited, [](const awaited_work* work) { return !work->text.expired(); });
}

bool stop_awaited_work(const px_input_client* text)
{
    if (!px_is_work_awaited(text))
        return false;
    if (const std::function<void()> stop = (*find_work_in(text))->stop) // a copy, since it deletes its work
        stop();
    return true;
}

px_shortcut_use use_of(px_input_client* text, const GdkEventKey& key)
{
    if (!is_shortcut(key))
        return px_shortcut_use::edits;
    return text ? text->use_of(translate_key(key)) : px_shortcut_use::other;
}

bool leads_elsewhere(px_input_client* text, const GdkEventKey& key)
{
    return use_of(text, key) == px_shortcut_use::other;
}

bool is_ready_for_keys(px_input_client* text)
{
    return text->takes_keys() && !px_is_work_awaited(text);
}

void keep_until_ready(px_input_client* text, const GdkEvent& key)
{
    auto kept = find_kept_for(text);
    if (kept == g_until_ready.end())
        kept = g_until_ready.insert(kept, { text->lifetime(), {} });
    kept->keys.emplace_back(gdk_event_copy(&key));
}

bool px_has_typing_waiting(const px_input_client* text)
{
    return find_kept_for(text) != g_until_ready.end();
}

bool is_typing_waiting()
{
    return !g_since_turn.empty() || std::ranges::any_of(g_until_ready, [](const kept_typing& kept) {
        return !kept.text.expired() && !kept.is_given_up;
    });
}

void give_up_waiting(px_input_client* text, std::deque<event_ptr>* events)
{
    const auto kept = find_kept_for(text);
    if (kept == g_until_ready.end())
        return;
    kept->is_given_up = true;
    const auto turn =
        std::ranges::find_if(kept->keys, [=](const event_ptr& key) { return leads_elsewhere(text, key->key); });
    insert_before(events, { std::move_iterator(turn), std::move_iterator(kept->keys.end()) });
    kept->keys.erase(turn, kept->keys.end());
}

bool is_given_up(const px_input_client* text)
{
    const auto kept = find_kept_for(text);
    return kept != g_until_ready.end() && kept->is_given_up;
}

bool is_typing_due()
{
    px_input_client* text = text_in_front();
    return text && px_has_typing_waiting(text) && is_ready_for_keys(text);
}

void keep_past_dialogs(std::vector<event_ptr> since_turn)
{
    std::ranges::move(since_turn, std::back_inserter(g_since_turn));
}

std::vector<event_ptr> take_back_since_turn()
{
    return std::exchange(g_since_turn, {});
}

void return_typing(std::deque<event_ptr>* events)
{
    if (gtk_grab_get_current() || is_dialog_open())
        return;
    insert_before(events, replay_of(take_back_since_turn()));
    for (kept_typing& kept : take_what_is_due())
        hand_over(std::move(kept), events);
}

void type_past_dialogs()
{
    if (!gtk_grab_get_current() && !is_dialog_open())
        return;
    for (const kept_typing& kept : take_what_is_due())
        if (const auto text = kept.text.lock())
            text->take_typing(compose(kept.keys));
}
