// Keys that were typed for a text which could not take them at that time, because it was still being read or searched,
// or behind a question. They wait for that text, and are gone when it is.
#pragma once

#include "px/gtk/event_gate.h"
#include "px/input_client.h"

#include <deque>

struct px_window_t;

// The text that has the keys. Null when that is something else, or a dialog or a menu is open.
px_input_client* text_in_front();
// The one that has the keys in this window, behind any dialog or menu. The window may be null.
px_input_client* text_in(px_window_t* window);

// What the key would do to the text, which may be null.
px_shortcut_use use_of(px_input_client* text, const GdkEventKey& key);
// Whether typing may go on in another place after it.
bool leads_elsewhere(px_input_client* text, const GdkEventKey& key);

// False while the text is being read, or a px_awaited_work goes on in it.
bool is_ready_for_keys(px_input_client* text);
// Until then. It gets them wherever the focus is, before anything else can move its caret.
void keep_until_ready(px_input_client* text, const GdkEvent& key);
// For a text that may never be read. It keeps what was typed for it, but nothing waits for that any more: the first
// shortcut that leads elsewhere, and all after it, go before the events.
void give_up_waiting(px_input_client* text, std::deque<event_ptr>* events);
bool is_given_up(const px_input_client* text);
// Except for texts that are given up.
bool is_typing_waiting();
bool is_work_awaited();
// False when there is none.
bool stop_awaited_work(const px_input_client* text);

// What somebody has done after they had turned to something else, before a question could open. It waits until no
// dialog is open.
void keep_past_dialogs(std::vector<event_ptr> since_turn);
// For the next question: it comes before what is done at that.
std::vector<event_ptr> take_back_since_turn();

// Whether the text in front can have its keys now.
bool is_typing_due();
// Hands over what can be, unless a dialog is open. The keys for the text in front go before the others.
void return_typing(std::deque<event_ptr>* events);
// For a quit, when one is open that does not give way.
void type_past_dialogs();
