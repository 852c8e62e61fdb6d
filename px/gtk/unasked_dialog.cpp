#include "px/gtk/unasked_dialog.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

// Whoever has seen the dialog has stopped typing.
constexpr uint32_t pause_ms = 500;

// Until it has been answered, or has closed.
GtkWindow* g_dialog = nullptr;
bool g_is_expected = false;
bool g_began_after_pause = false;
// Never destroyed, like the windows.
auto& g_typing = *new std::deque<event_ptr>;

bool is_letter(const GdkEventKey& key)
{
    return !(key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK)) && gdk_keyval_to_unicode(key.keyval) > ' ';
}

// Escape does no harm, and Alt and a letter name a button.
bool is_answer(const GdkEventKey& key, uint32_t pause)
{
    const bool names_button = (key.state & GDK_MOD1_MASK) && !(key.state & GDK_CONTROL_MASK);
    const bool was_typed_on = pause < pause_ms && !(g_is_expected && g_typing.empty());
    return key.keyval == GDK_KEY_Escape || names_button || !(was_typed_on || is_letter(key));
}

} // namespace

void keep_typing_from(GtkWindow* dialog)
{
    g_set_weak_pointer(&g_dialog, dialog);
    g_is_expected = false;
}

void keep_letters_from(GtkWindow* dialog)
{
    keep_typing_from(dialog);
    g_is_expected = true;
}

bool keep_if_typed_on(GdkEvent* key)
{
    static uint32_t last_press = 0;
    if (key->key.is_modifier)
        return false;
    if (key->type == GDK_KEY_PRESS)
    {
        const uint32_t pause = key->key.time - std::exchange(last_press, key->key.time);
        if (g_dialog && is_answer(key->key, pause))
            g_clear_weak_pointer(&g_dialog);
        else if (g_dialog && g_typing.empty())
            g_began_after_pause = pause >= pause_ms;
        // One dialog may follow another, whose answer is no typing.
        if (!g_dialog && gtk_grab_get_current())
            last_press = 0;
    }
    // The key that has opened the dialog comes up only now.
    if (!g_dialog || (key->type == GDK_KEY_RELEASE && g_typing.empty()))
        return false;
    g_typing.emplace_back(gdk_event_copy(key));
    return true;
}

void return_typing(std::deque<event_ptr>* keys)
{
    if (g_typing.empty() || gtk_grab_get_current())
        return;
    // Without a letter, somebody was in a hurry to answer. A single one after a pause, such as "y", was to be the
    // answer.
    const auto types_letter = [](const event_ptr& key) { return key->type == GDK_KEY_PRESS && is_letter(key->key); };
    if (std::ranges::count_if(g_typing, types_letter) > g_began_after_pause)
        keys->insert(keys->begin(), std::move_iterator(g_typing.begin()), std::move_iterator(g_typing.end()));
    g_typing.clear();
}
