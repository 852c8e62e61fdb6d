#pragma once

#include "base/substring.h"

#include <gtk/gtk.h>

#include <functional>

// Owns one of GTK's dialogs and runs it in a nested loop. Only one is open at a time: another waits until that has been
// answered, and the caller of the first then gets its answer after the second. An answer ends the dialog within its own
// event, so that the next key is not for it.
class modal_dialog
{
public:
    // The parent may be null, and may close while the dialog is open.
    modal_dialog(GtkWidget* dialog, GtkWindow* parent);
    modal_dialog(const modal_dialog&) = delete;
    modal_dialog& operator=(const modal_dialog&) = delete;
    ~modal_dialog();

    static bool is_one_open();
    // The one that is open keeps all windows waiting, so it comes along to the one that has got the focus.
    static void follow_focus(GtkWindow* window);
    // Whether a key is no answer, because a question or a message has opened in front of somebody who types: a letter,
    // and each key within half a second of a letter or of another such key. Must see every press of a key, in order.
    static bool is_typed_on(const GdkEventKey& key);
    // For a question that is expected: what has been typed until now does not keep the next key from answering it.
    static void end_typing();

    GtkDialog* get() const { return dialog; }

    // From left to right. A "_" in the label marks the mnemonic.
    void add_button(const char* label, int response);
    // The button that Enter presses.
    void add_default_button(const char* label, int response);

    // Answers the response of the button; GTK_RESPONSE_CANCEL also for Escape, for closing, and when the program quits.
    // A file dialog stays on the screen, and can be run again.
    int run();

private:
    GtkDialog* dialog;
};

// For a message that comes while one is open: runs once that has been answered.
void tell_later(std::function<void()> tell);
// Also while such a message waits.
bool is_dialog_open();

// A message box without buttons, for a modal_dialog. Both texts are plain, and need not be valid UTF-8.
GtkWidget* new_message_box(GtkMessageType type, const_substring message, const_substring detail = {});
