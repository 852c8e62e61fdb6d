#include "px/gtk/modal_dialog.h"

#include "base/unicode.h"
#include "px/gtk/application_state.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/key_translation.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>

#include <deque>
#include <vector>

namespace
{

struct awaited_answer
{
    GtkDialog* const dialog;
    nested_loop loop;
    int response = GTK_RESPONSE_CANCEL;
};

// A person answers one dialog at a time: the one that is open. Never destroyed, like the windows.
const awaited_answer* g_open = nullptr;
// Dialogs whose callers need an answer, and what can be told later.
auto& g_next_in_turn = *new std::vector<nested_loop*>;
auto& g_waiting_news = *new std::deque<std::function<void()>>;
// When the last key was pressed that belongs to something typed. A time of the X server's.
uint32_t g_last_typed = 0;

void tell_waiting_news()
{
    if (g_open || !g_next_in_turn.empty() || g_waiting_news.empty())
        return;
    const std::function<void()> tell = std::move(g_waiting_news.front());
    g_waiting_news.pop_front();
    tell();
}

void end_turn()
{
    g_open = nullptr;
    if (!g_next_in_turn.empty())
        g_next_in_turn.back()->stop();
    px_set_timeout(tell_waiting_news, 0);
}

// False when the program quits.
bool await_turn()
{
    if (!g_open)
        return true;
    nested_loop turn;
    g_next_in_turn.push_back(&turn);
    const bool has_come = turn.run();
    g_next_in_turn.pop_back();
    return has_come;
}

void leave_screen(GtkDialog* dialog)
{
    if (!gtk_widget_get_visible(GTK_WIDGET(dialog)))
        return;
    if (GtkWindow* parent = gtk_window_get_transient_for(GTK_WINDOW(dialog)))
        pass_focus_on(GTK_WINDOW(dialog), parent);
    gtk_widget_hide(GTK_WIDGET(dialog));
    // Now, since the caller may be busy for a while.
    gdk_display_flush(gdk_display_get_default());
}

void on_response(GtkDialog* dialog, int response, awaited_answer* answer)
{
    answer->response = response == GTK_RESPONSE_DELETE_EVENT ? GTK_RESPONSE_CANCEL : response;
    answer->loop.stop();
    // Its caller may have to wait for another one that comes in between. A file dialog may have to go on.
    if (!GTK_IS_FILE_CHOOSER(dialog))
        leave_screen(dialog);
    end_turn();
    // The next key is for what follows from the answer.
    hold_keys_for_a_turn();
}

int await_answer(awaited_answer* answer)
{
    GtkDialog* const dialog = answer->dialog;
    if (GTK_IS_MESSAGE_DIALOG(dialog))
        drop_keys_for_busy_texts();
    g_open = answer;
    const gulong handler = g_signal_connect(dialog, "response", G_CALLBACK(on_response), answer);
    await_focus(GTK_WINDOW(dialog));
    gtk_widget_show(GTK_WIDGET(dialog));
    // The key that has opened it is neither what happens in it nor what happens after it.
    g_current_event = nullptr;
    const bool answered = answer->loop.run();
    g_signal_handler_disconnect(dialog, handler);
    if (!answered)
        end_turn();
    return answer->response;
}

// GTK itself would answer on a later turn of the loop, and the next key would still reach the dialog.
void on_escape(GtkDialog* dialog)
{
    g_signal_stop_emission_by_name(dialog, "close");
    gtk_dialog_response(dialog, GTK_RESPONSE_CANCEL);
}

// Another program has taken its window away, but whoever has opened it goes on using it. A file dialog may be run
// again, and needs a new window then.
gboolean on_window_lost(GtkWidget* dialog)
{
    gtk_widget_hide(dialog);
    gtk_widget_unrealize(dialog);
    gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
    return true;
}

// GTK would show for a quarter of a second that a key has pressed the button, and take the next key for the dialog too.
void press_buttons_at_once()
{
    static GtkButtonClass* const buttons = GTK_BUTTON_CLASS(g_type_class_ref(GTK_TYPE_BUTTON));
    buttons->activate = gtk_button_clicked;
}

// A stranger's file may name another by a megabyte of letters, which Pango would take minutes to break into lines. What
// is left out of the middle would not fit on the screen either.
std::string shown_part(const_substring text)
{
    constexpr size_t most_bytes = 2000;
    if (text.size() <= most_bytes)
        return replace_invalid_utf8(text);
    return replace_invalid_utf8(text.substr(0, most_bytes / 2)) + "…" +
           replace_invalid_utf8(text.substr(text.size() - most_bytes / 2));
}

// GTK centres the whole text, but would align its lines at the left, break no long file name, and leave no room above
// them. Around a few words it would make the window too small for its title.
void arrange_text(GtkWidget* message_box)
{
    constexpr int room_above = 15;
    constexpr int min_width = 240;
    GtkWidget* const text = gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(message_box));
    const auto arrange = [](GtkWidget* widget, void*) {
        GtkLabel* const label = GTK_LABEL(widget);
        gtk_label_set_justify(label, GTK_JUSTIFY_CENTER);
        gtk_label_set_line_wrap_mode(label, PANGO_WRAP_WORD_CHAR);
        PangoAttrList* const attributes = gtk_label_get_attributes(label);
        const c_ptr<PangoAttrList, pango_attr_list_unref> plain(attributes ? pango_attr_list_copy(attributes)
                                                                           : pango_attr_list_new());
        pango_attr_list_insert(plain.get(), pango_attr_insert_hyphens_new(false)); // it would be part of the name
        gtk_label_set_attributes(label, plain.get());
    };
    gtk_container_foreach(GTK_CONTAINER(text), arrange, nullptr);
    gtk_widget_set_margin_top(text, room_above);
    gtk_widget_set_size_request(text, min_width, -1);
}

} // namespace

modal_dialog::modal_dialog(GtkWidget* widget, GtkWindow* parent) : dialog(GTK_DIALOG(widget))
{
    press_buttons_at_once();
    GtkWindow* window = GTK_WINDOW(dialog);
    gtk_window_set_modal(window, true);
    gtk_window_set_transient_for(window, parent);
    gtk_window_set_position(window, parent ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_CENTER);
    // Without a parent the task bar is the only way back to it.
    gtk_window_set_skip_taskbar_hint(window, parent != nullptr);
    // Closing only answers; the dialog is this object's to destroy.
    g_signal_connect(dialog, "delete-event", G_CALLBACK(gtk_true), nullptr);
    g_signal_connect(dialog, "destroy-event", G_CALLBACK(on_window_lost), nullptr);
    g_signal_connect(dialog, "close", G_CALLBACK(on_escape), nullptr);
}

modal_dialog::~modal_dialog()
{
    leave_screen(dialog);
    gtk_widget_destroy(GTK_WIDGET(dialog));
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
    if (!await_turn())
        return GTK_RESPONSE_CANCEL;
    awaited_answer answer{ dialog };
    return await_answer(&answer);
}

bool modal_dialog::is_typed_on(const GdkEventKey& key)
{
    constexpr uint32_t pause_ms = 500;
    static guint last_key = 0;
    if (key.is_modifier)
        return false;
    const bool is_question = g_open && GTK_IS_MESSAGE_DIALOG(g_open->dialog);
    const bool is_sign = g_unichar_isgraph(gdk_keyval_to_unicode(key.keyval));
    const bool types = (is_sign && !is_shortcut(key)) || key.time - g_last_typed < pause_ms;
    // Whoever presses Enter again and again wants to be heard.
    const bool is_again = std::exchange(last_key, key.keyval) == key.keyval;
    const bool insists =
        is_again && (key.keyval == GDK_KEY_Return || key.keyval == GDK_KEY_KP_Enter || key.keyval == GDK_KEY_Escape);
    if (types && !insists)
        g_last_typed = key.time;
    // Alt and a letter is always an answer. Ctrl+Tab is for the text, and would only lead on to another button here.
    return is_question && (is_shortcut(key) ? !is_sign : types);
}

void modal_dialog::end_typing()
{
    g_last_typed = 0;
}

void modal_dialog::follow_focus(GtkWindow* window)
{
    GtkWindow* const open = g_open ? GTK_WINDOW(g_open->dialog) : nullptr;
    GdkWindow* const native = open ? gtk_widget_get_window(GTK_WIDGET(open)) : nullptr;
    if (!native || window == gtk_window_get_transient_for(open) || !has_focus_of_server(window))
        return;
    gtk_window_set_transient_for(open, window);
    gdk_x11_window_move_to_current_desktop(native);
    gtk_window_present_with_time(open, gdk_x11_get_server_time(native));
}

bool modal_dialog::is_one_open()
{
    return g_open;
}

bool is_dialog_open()
{
    return g_open || !g_waiting_news.empty();
}

void tell_later(std::function<void()> tell)
{
    g_waiting_news.push_back(std::move(tell));
}

GtkWidget* new_message_box(GtkMessageType type, const_substring message, const_substring detail)
{
    GtkWidget* box = gtk_message_dialog_new(nullptr, {}, type, GTK_BUTTONS_NONE, "%s", shown_part(message).c_str());
    if (!detail.empty())
        gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(box), "%s", shown_part(detail).c_str());
    arrange_text(box);
    gtk_window_set_title(GTK_WINDOW(box), g_app_name.c_str());
    return box;
}
