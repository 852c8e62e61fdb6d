#include "px/gtk/keyboard.h"

#include "px/detail/editing_keys.h"
#include "px/gtk/input_method.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/window_cursor.h"

namespace
{

// An input method that runs in another process takes every key, and sends those it has no use for again with this bit.
constexpr unsigned sent_again_mask = GDK_MODIFIER_RESERVED_25_MASK;

uint32_t g_last_offered_time = 0;

bool offer_to_handler(px_window_t* window, const GdkEventKey& event, const px_key_event_t& key)
{
    if ((event.state & sent_again_mask) && int32_t(event.time - g_last_offered_time) <= 0)
        return false;
    g_last_offered_time = event.time;

    if (!deliver_event(window, { .type = px_event_type::key, .key = key }))
        return false;
    if (key.pressed && !window->closed)
        window->input->discard_composition();
    return true;
}

bool run_editing_command(px_window_t* window, const px_key_event_t& key)
{
    const char* command = key.pressed ? editing_command(key.key, key.modifiers) : nullptr;
    return command && deliver_event(window, { .type = px_event_type::command, .command = command });
}

} // namespace

bool handle_key_event(px_window_t* window, GdkEventKey* event)
{
    const px_key_event_t key = translate_key(*event);
    if (key.pressed)
        window->cursor->hide();
    if (key.pressed && is_shortcut(*event))
        window->input->discard_unseen_composition();

    const bool composing = window->input->is_composing();
    return (composing && window->input->filter_key(event)) || offer_to_handler(window, *event, key) || window->closed ||
           (!composing && window->input->filter_key(event)) || run_editing_command(window, key) || window->closed;
}
