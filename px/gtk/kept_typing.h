// Keys that were typed for a text which could not take them at that time: because it was still being read, or behind a
// question. They wait until it has the keys again and takes them, and are gone when the text is.
#pragma once

#include "px/gtk/event_gate.h"

#include <deque>

class px_input_client;

// The text that has the keys. Null when that is something else, or a dialog or a menu is open.
px_input_client* text_in_front();
// The same, but looks past dialogs and menus.
px_input_client* focused_text();

void keep_typing(px_input_client* text, const GdkEvent& key);
bool has_kept_typing(const px_input_client* text);

// Puts what has been kept for the text in front before the others.
void return_typing(std::deque<event_ptr>* keys);
