#include "px/gtk/modal_dialog.h"

#include "base/unicode.h"
#include "px/dialogs.h"
#include "px/gtk/application_state.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/run_loop.h"

namespace
{
int g_open_dialogs = 0;

struct awaited_answer
{
    nested_loop loop;
    int response = GTK_RESPONSE_CANCEL;
};

void on_response(GtkDialog* dialog, int response, awaited_answer* answer)
{
    // What is typed after the answer is not for the dialog, which lasts a little longer.
    if (GtkWindow* parent = gtk_window_get_transient_for(GTK_WINDOW(dialog)))
        await_focus(parent);
    answer->response = response == GTK_RESPONSE_DELETE_EVENT ? GTK_RESPONSE_CANCEL : response;
    answer->loop.stop();
}

// GTK itself would answer on a later turn of the loop, and the next key would still reach the dialog.
void on_escape(GtkDialog* dialog)
{
    g_signal_stop_emission_by_name(dialog, "close");
    gtk_dialog_response(dialog, GTK_RESPONSE_CANCEL);
}

// GTK centres the whole text, but would align its lines at the left, and leave no room above them. Around a few words
// it would make the window too small for its title.
void arrange_text(GtkWidget* message_box)
{
    constexpr int room_above = 15;
    constexpr int min_width = 240;
    GtkWidget* const text = gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(message_box));
    const auto centre = [](GtkWidget* label, void*) { gtk_label_set_justify(GTK_LABEL(label), GTK_JUSTIFY_CENTER); };
    gtk_container_foreach(GTK_CONTAINER(text), centre, nullptr);
    gtk_widget_set_margin_top(text, room_above);
    gtk_widget_set_size_request(text, min_width, -1);
}
} // namespace

modal_dialog::modal_dialog(GtkWidget* widget, GtkWindow* parent) : dialog(GTK_DIALOG(widget))
{
    GtkWindow* window = GTK_WINDOW(dialog);
    gtk_window_set_modal(window, true);
    gtk_window_set_transient_for(window, parent);
    gtk_window_set_position(window, parent ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_CENTER);
    // Without a parent the task bar is the only way back to it.
    gtk_window_set_skip_taskbar_hint(window, parent != nullptr);
    // Closing only answers; the dialog is this object's to destroy.
    g_signal_connect(dialog, "delete-event", G_CALLBACK(gtk_true), nullptr);
    g_signal_connect(dialog, "close", G_CALLBACK(on_escape), nullptr);
}

modal_dialog::~modal_dialog()
{
    pass_focus_on(GTK_WINDOW(dialog), gtk_window_get_transient_for(GTK_WINDOW(dialog)));
    gtk_widget_destroy(GTK_WIDGET(dialog));
    // Off the screen now, since the caller may be busy for a while.
    gdk_display_flush(gdk_display_get_default());
}

void modal_dialog::add_button(const char* label, int response)
{
    gtk_dialog_add_button(dialog, replace_invalid_utf8(label).c_str(), response);
}

void modal_dialog::add_default_button(const char* label, int response)
{
    add_button(label, response);
    gtk_dialog_set_default_response(dialog, response);
}

int modal_dialog::run()
{
    awaited_answer answer;
    const gulong handler = g_signal_connect(dialog, "response", G_CALLBACK(on_response), &answer);
    await_focus(GTK_WINDOW(dialog));
    gtk_widget_show(GTK_WIDGET(dialog));
    g_open_dialogs++;
    const bool answered = answer.loop.run();
    g_open_dialogs--;
    g_signal_handler_disconnect(dialog, handler);
    return answered ? answer.response : GTK_RESPONSE_CANCEL;
}

bool px_is_dialog_open()
{
    return g_open_dialogs > 0;
}

GtkWidget* new_message_box(GtkMessageType type, const_substring message, const_substring detail)
{
    GtkWidget* box =
        gtk_message_dialog_new(nullptr, {}, type, GTK_BUTTONS_NONE, "%s", replace_invalid_utf8(message).c_str());
    if (!detail.empty())
        gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(box), "%s", replace_invalid_utf8(detail).c_str());
    arrange_text(box);
    gtk_window_set_title(GTK_WINDOW(box), g_app_name.c_str());
    return box;
}
