#include "px/gtk/question_keys.h"

#include "px/gtk/kept_typing.h"
#include "px/gtk/key_translation.h"
#include "px/input_client.h"

#include <algorithm>
#include <utility>

namespace
{

question_keys* g_question = nullptr;

// Until then somebody may only have been in a hurry to answer.
bool is_letter(const event_ptr& key)
{
    return !is_shortcut(key->key) && gdk_keyval_to_unicode(key->key.keyval) > ' ';
}

bool may_name_button(const GdkEventKey& key)
{
    return (key.state & GDK_MOD1_MASK) && !(key.state & GDK_CONTROL_MASK) && gdk_keyval_to_unicode(key.keyval);
}

bool is_typing(const event_ptr& key)
{
    return !is_shortcut(key->key) && key->key.keyval != GDK_KEY_space;
}

std::weak_ptr<px_window_t> current_window()
{
    px_window_t* window = get_current_window();
    return window ? window->weak_from_this() : std::weak_ptr<px_window_t>();
}

std::weak_ptr<px_input_client> current_text()
{
    px_input_client* text = focused_text();
    return text ? text->lifetime() : std::weak_ptr<px_input_client>();
}

} // namespace

question_keys::question_keys(GtkWindow* question, side_arrows arrows)
    : question(question), arrows(arrows), outer(std::exchange(g_question, this)), window(current_window()),
      text(current_text())
{}

question_keys::~question_keys()
{
    hand_over_typing();
    g_question = outer;
}

bool question_keys::keep_from_question(GdkEvent* key)
{
    return g_question && g_question->keep(key);
}

void question_keys::type_at_once()
{
    for (question_keys* each = g_question; each; each = each->outer)
        each->hand_over_typing();
    type_past_dialogs();
}

void question_keys::take_click(const GdkEventButton& click)
{
    if (g_question && click.window &&
        gdk_window_get_toplevel(click.window) == gtk_widget_get_window(GTK_WIDGET(g_question->question)))
        g_question->hand_over_typing();
}

bool question_keys::is_answer(const GdkEventKey& key) const
{
    if (key.keyval == GDK_KEY_Escape)
        return true;
    if (std::ranges::any_of(typed, is_typing))
        return false;
    switch (key.keyval)
    {
    case GDK_KEY_Return:
    case GDK_KEY_KP_Enter:
    case GDK_KEY_Tab:
    case GDK_KEY_ISO_Left_Tab: return true;
    case GDK_KEY_Left:
    case GDK_KEY_Right: return arrows == side_arrows::choose_a_button;
    // The next letter shows whether it was typed. Only after a Tab it presses a button.
    case GDK_KEY_space: return gtk_window_get_focus(question) != gtk_window_get_default_widget(question);
    default: return false;
    }
}

bool question_keys::keep(GdkEvent* event)
{
    // The question keeps the other windows waiting, but no key that was pressed there is meant for it, or for its text.
    const px_window_t* now = get_current_window();
    if (now && now != window.lock().get() && event->key.window == gtk_widget_get_window(GTK_WIDGET(now->toplevel)))
        return true;

    event_ptr key(gdk_event_copy(event));
    if (!is_shortcut(event->key) && is_answer(event->key))
        return false;
    typed.push_back(std::move(key));
    return !may_name_button(event->key);
}

void question_keys::hand_over_typing()
{
    const std::vector<event_ptr> keys = std::exchange(typed, {});
    px_input_client* client = text.lock().get();
    if (!client || std::ranges::none_of(keys, is_letter))
        return;
    for (const event_ptr& key : keys)
    {
        const px_shortcut_use use = !is_shortcut(key->key)      ? px_shortcut_use::edits
                                    : may_name_button(key->key) ? px_shortcut_use::other
                                                                : client->use_of(translate_key(key->key));
        if (use == px_shortcut_use::edits)
            keep_past_dialogs(client, *key);
        else if (use != px_shortcut_use::stays)
            break;
    }
}
