#include "px/gtk/question_keys.h"

#include "px/gtk/early_keys.h"
#include "px/gtk/key_translation.h"
#include "px/input_client.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

question_keys* g_question = nullptr;

// Until then somebody may only have been in a hurry to answer.
bool is_letter(const event_ptr& key)
{
    return !is_shortcut(key->key) && g_unichar_isgraph(gdk_keyval_to_unicode(key->key.keyval));
}

bool is_typing(const event_ptr& key)
{
    return !is_shortcut(key->key) && key->key.keyval != GDK_KEY_space;
}

} // namespace

question_keys::question_keys(GtkWindow* question, side_arrows arrows) : question(question), arrows(arrows)
{
    g_question = this;
    if (px_window_t* window = get_current_window())
        behind = window->weak_from_this();
    follow_text();
    // Behind a file dialog there is nothing to turn to.
    if (gtk_grab_get_current())
        return;
    since_turn = take_back_since_turn();
    turned_input input = take_input_if_turned();
    std::erase_if(input.before, [](const event_ptr& e) { return e->type != GDK_KEY_PRESS || e->key.is_modifier; });
    put_aside(std::move(input.before));
    std::ranges::move(input.since, std::back_inserter(since_turn));
    if (px_window_t* window = window_turned_to())
        behind = window->weak_from_this();
}

question_keys::~question_keys()
{
    hand_over_typing();
    g_question = nullptr;
}

px_window_t* question_keys::window_turned_to() const
{
    return since_turn.empty() ? nullptr : window_of(since_turn.back()->any.window);
}

bool question_keys::keep_from_question(GdkEvent* key)
{
    return g_question && g_question->keep(key);
}

bool question_keys::give_way_to_typing()
{
    if (!g_question)
        return false;
    g_question->hand_over_typing();
    if (!is_typing_waiting())
        return false;
    gtk_dialog_response(GTK_DIALOG(g_question->question), GTK_RESPONSE_CANCEL);
    return true;
}

void question_keys::follow_focus(const GdkEventFocus& change)
{
    px_window_t* window = window_of(change.window);
    if (!g_question || window == g_question->behind.lock().get())
        return;
    g_question->put_typing_aside();
    g_question->behind = window->weak_from_this();
    if (!g_question->since_turn.empty())
        g_question->since_turn.emplace_back(gdk_event_copy(reinterpret_cast<const GdkEvent*>(&change)));
}

void question_keys::take_click(const GdkEventButton& click)
{
    if (g_question && click.window &&
        gdk_window_get_toplevel(click.window) == gtk_widget_get_window(GTK_WIDGET(g_question->question)))
        g_question->put_typing_aside();
}

bool question_keys::has_typed_on() const
{
    return std::ranges::any_of(typed, is_typing) ||
           std::ranges::any_of(since_turn, [](const event_ptr& e) { return is_key(*e) && is_letter(e); });
}

bool question_keys::may_answer(const GdkEventKey& key) const
{
    if (is_shortcut(key))
        return false;
    if (key.keyval == GDK_KEY_Escape)
        return true;
    if (has_typed_on())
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
    follow_text();
    if (may_answer(event->key))
        return false;
    if (!gtk_window_activate_key(question, &event->key)) // the letter of a button
        typed.emplace_back(gdk_event_copy(event));
    return true;
}

void question_keys::follow_text()
{
    px_input_client* const text_now = text_in(if_open(behind).get());
    if (text_now == text.lock().get())
        return;
    put_typing_aside();
    text = text_now ? text_now->lifetime() : std::weak_ptr<px_input_client>();
}

void question_keys::put_typing_aside()
{
    std::vector<event_ptr> keys = std::exchange(typed, {});
    if (std::ranges::any_of(keys, is_letter))
        put_aside(std::move(keys));
}

void question_keys::put_aside(std::vector<event_ptr> keys)
{
    if (!since_turn.empty())
        return (void)std::ranges::move(keys, std::back_inserter(since_turn));
    px_input_client* const typed_for = text.lock().get();
    if (!typed_for)
        return;
    const auto leaves = [=](const event_ptr& key) { return leads_elsewhere(typed_for, key->key); };
    const auto saves = [=](const event_ptr& key) { return use_of(typed_for, key->key) == px_shortcut_use::stays; };
    const auto turn = std::ranges::find_if(keys, leaves);
    keys.erase(std::remove_if(keys.begin(), turn, saves), turn);
    for (const event_ptr& key : keys)
        keep_until_ready(typed_for, *key);
}

void question_keys::hand_over_typing()
{
    put_typing_aside();
    keep_past_dialogs(std::exchange(since_turn, {}));
}
