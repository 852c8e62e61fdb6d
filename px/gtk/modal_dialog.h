#pragma once

#include "base/substring.h"

#include <gtk/gtk.h>

#include <functional>

// One of GTK's dialogs, from its first button to its answer:
//
//     modal_dialog question(new_message_box(GTK_MESSAGE_QUESTION, "Delete it?"), parent);
//     question.add_default_button("_Cancel", GTK_RESPONSE_CANCEL);
//     question.add_button("_Delete", GTK_RESPONSE_OK);
//     if (question.run() == GTK_RESPONSE_OK)
//         delete_it();
//
// A person answers one dialog at a time, so a second run() waits until the dialog on the screen has been answered. The
// first caller then gets its answer after the second, since its loop runs around that of the other.
class modal_dialog
{
public:
    // Owns the dialog from now on. The parent may be null, and may close while the dialog is open.
    modal_dialog(GtkWidget* dialog, GtkWindow* parent);
    modal_dialog(const modal_dialog&) = delete;
    modal_dialog& operator=(const modal_dialog&) = delete;
    ~modal_dialog();

    GtkDialog* get() const { return dialog; }

    // From left to right. A "_" in the label marks the letter that presses the button together with Alt.
    void add_button(const char* label, int response);
    // The button that Enter presses.
    void add_default_button(const char* label, int response);

    // Shows the dialog and runs the main loop until it has been answered. Returns the response of the button, and
    // GTK_RESPONSE_CANCEL also for Escape, for closing, and when the program quits. The next key is no longer for the
    // dialog. A file dialog stays on the screen until it is destroyed, and can be run again.
    int run();

    // The others are about the dialog that is open, if any.
    static bool is_one_open();
    // Brings it along to a window that has got the focus, since it keeps all windows waiting.
    static void follow_focus(GtkWindow* window);

    // Whether a key is no answer, because a question or a message has opened in front of somebody who types: a letter,
    // and each key within half a second of a letter or of another such key. Alt and a letter always answer, and so do
    // Enter and Escape when they are pressed again after that time. Other shortcuts never do. Must see every press of a
    // key, in order.
    static bool is_typed_on(const GdkEventKey& key);
    // For a question that is expected: what has been typed until now does not keep the next key from answering it.
    static void end_typing();

private:
    GtkDialog* dialog;
};

// Runs the function, which shows a message, once no dialog is open.
void tell_later(std::function<void()> tell);
// Whether a dialog is open or such a message waits.
bool is_dialog_open();

// A message box without buttons, for a modal_dialog. Both texts are plain, and need not be valid UTF-8.
GtkWidget* new_message_box(GtkMessageType type, const_substring message, const_substring detail = {});
