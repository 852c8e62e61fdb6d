#pragma once

#include "base/substring.h"

#include <gtk/gtk.h>

// Owns one of GTK's dialogs and runs it in a nested loop.
class modal_dialog
{
public:
    // The parent may be null, and may close while the dialog is open.
    modal_dialog(GtkWidget* dialog, GtkWindow* parent);
    modal_dialog(const modal_dialog&) = delete;
    modal_dialog& operator=(const modal_dialog&) = delete;
    ~modal_dialog();

    GtkDialog* get() const { return dialog; }

    // From left to right. A "_" in the label marks the mnemonic.
    void add_button(const char* label, int response);
    // The button that Enter presses.
    void add_default_button(const char* label, int response);

    // Answers the response of the button; GTK_RESPONSE_CANCEL also for Escape, for closing, and when the program quits.
    // The dialog stays on the screen, and can be run again.
    int run();

private:
    GtkDialog* dialog;
};

// A message box without buttons, for a modal_dialog. Both texts are plain, and need not be valid UTF-8.
GtkWidget* new_message_box(GtkMessageType type, const_substring message, const_substring detail = {});
