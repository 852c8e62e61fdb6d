// Keys that were typed for a text which could not take them at that time, because it was still being read or searched,
// or behind a question. They wait for that text, and are gone when it is.
#pragma once

#include "px/gtk/event_gate.h"

#include <deque>

class px_input_client;

// The text that has the keys. Null when that is something else, or a dialog or a menu is open.
px_input_client* text_in_front();
// The same, but looks past dialogs and menus.
px_input_client* focused_text();

// False while the text is being read, or a px_awaited_work goes on in it.
bool is_ready_for_keys(px_input_client* text);
// Until then. It gets them wherever the focus is, before anything else can move its caret.
void keep_until_ready(px_input_client* text, const GdkEvent& key);
bool is_typing_waiting();
// False when there was none.
bool forget_typing(const px_input_client* text);
bool is_work_awaited();
// False when there is none.
bool stop_awaited_work(const px_input_client* text);

// For the focused text, until no dialog is open. If another one has the focus then, they are dropped.
void keep_past_dialogs(px_input_client* text, const GdkEvent& key);
// For a quit, which answers the dialogs itself: the text gets them now.
void type_past_dialogs();

// Hands over what can be. The keys for the text in front go before the others.
void return_typing(std::deque<event_ptr>* keys);
