// A question or a message may come while somebody types. What they go on typing is not an answer: it is kept, and
// reaches the text once the dialog has closed.
#pragma once

#include "px/gtk/event_gate.h"

#include <gtk/gtk.h>

#include <deque>

// For a dialog that is about to be shown, and that nobody may have expected.
void keep_typing_from(GtkWindow* dialog);
// For one that a key has asked for. The next key may answer it, unless that is a letter.
void keep_letters_from(GtkWindow* dialog);

// For every key that is about to be delivered. True when it has been kept.
bool keep_if_typed_on(GdkEvent* key);

// Puts what has been kept in front of the others, unless a dialog is open.
void return_typing(std::deque<event_ptr>* keys);
