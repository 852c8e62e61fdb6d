#include "zuradev/ui/control/history_text_control.h"

#include "px/event.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

history_text_control::history_text_control(history_list* history, text_control_init_data init, bool newlines_allowed)
    : zuradev_widget_control(init, newlines_allowed), history(history)
{
    history->add_listener(this);
}

history_text_control::~history_text_control()
{
    history->remove_listener(this);
}

bool history_text_control::pre_handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::key || (event->key.key != px_key_up && event->key.key != px_key_down))
        return false;
    if (event->key.pressed && event->key.key == px_key_up)
        select_older_entry();
    else if (event->key.pressed)
        select_newer_entry();
    return true;
}

void history_text_control::entry_committed(bool clear_text)
{
    entry_index = clear_text ? own_text : 0;
    saved_text.clear();
    if (clear_text)
        buffer()->clear(true);
    else if (!history->empty() && (*history)[0] != get_text())
        set_text((*history)[0]);
}

void history_text_control::step(int towards_older)
{
    // The list may have shrunk, and an entry may have been typed over.
    const int oldest = int(history->size()) - 1;
    entry_index = std::min(entry_index, oldest);
    if (const std::string shown = get_text(); entry_index == own_text || (*history)[size_t(entry_index)] != shown)
    {
        entry_index = own_text;
        saved_text = shown;
    }

    const int next = entry_index + towards_older;
    if (next < own_text || next > oldest)
        return;
    entry_index = next;
    set_text(next == own_text ? saved_text : (*history)[size_t(next)]);
}
