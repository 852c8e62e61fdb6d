// Another program, in plain GTK, to exchange data with. It prints "ready", and then what happens to it.
//   transfer_peer copy TARGET DATA ...   owns the clipboard; the data may hold escapes such as \n and \377
//   transfer_peer keep                   is the desktop's clipboard manager
//   transfer_peer drag TARGET DATA ...   a window that covers 50,50 to 250,250, from which the data can be dragged
//   transfer_peer accept | refuse        such a window, which fetches a text that is dropped, and says yes or no
#include <gtk/gtk.h>

#include <iostream>
#include <string>
#include <utility>
#include <vector>

namespace
{

constexpr auto copy_or_move = GdkDragAction(GDK_ACTION_COPY | GDK_ACTION_MOVE);

std::vector<GtkTargetEntry> g_targets;
std::vector<std::string> g_data; // for each target
bool g_accepts = false;

// Whoever reads the line can count on the X server having all that was sent before it.
void say(const std::string& line)
{
    gdk_display_sync(gdk_display_get_default());
    std::cout << line << std::endl;
}

void give(GtkSelectionData* transfer, unsigned index)
{
    const std::string& data = g_data[index];
    gtk_selection_data_set(transfer, gtk_selection_data_get_target(transfer), 8,
                           reinterpret_cast<const guchar*>(data.data()), int(data.size()));
}

template <class Callback>
void on(GtkWidget* widget, const char* signal, Callback callback)
{
    g_signal_connect(widget, signal, GCallback(+callback), nullptr);
}

void own_clipboard()
{
    const auto on_request = [](GtkClipboard*, GtkSelectionData* transfer, unsigned index, void*) {
        give(transfer, index);
    };
    gtk_clipboard_set_with_data(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD), g_targets.data(), g_targets.size(),
                                on_request, nullptr, nullptr);
}

void manage_clipboard()
{
    GtkWidget* manager = gtk_invisible_new();
    on(manager, "selection-request-event", []() -> gboolean {
        const char* text = gtk_clipboard_wait_for_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
        say(std::string("kept ") + (text ? text : "nothing"));
        return false;
    });
    gtk_selection_owner_set(manager, gdk_atom_intern("CLIPBOARD_MANAGER", false), GDK_CURRENT_TIME);
}

void make_source(GtkWidget* widget)
{
    gtk_drag_source_set(widget, GDK_BUTTON1_MASK, g_targets.data(), int(g_targets.size()), copy_or_move);
    on(widget, "drag-begin", [] { say("began"); });
    on(widget, "drag-data-get",
       [](GtkWidget*, GdkDragContext*, GtkSelectionData* transfer, unsigned index) { give(transfer, index); });
    on(widget, "drag-data-delete", [] { say("deleted"); });
    on(widget, "drag-end", [] { say("ended"); });
}

void make_target(GtkWidget* widget)
{
    gtk_drag_dest_set(widget, GTK_DEST_DEFAULT_MOTION, nullptr, 0, copy_or_move);
    gtk_drag_dest_add_text_targets(widget);
    on(widget, "drag-motion", []() -> gboolean {
        static bool told = false;
        if (!std::exchange(told, true))
            say("entered");
        return true;
    });
    on(widget, "drag-drop", [](GtkWidget* self, GdkDragContext* context, int, int, unsigned time) -> gboolean {
        gtk_drag_get_data(self, context, gtk_drag_dest_find_target(self, context, nullptr), time);
        return true;
    });
    on(widget, "drag-data-received",
       [](GtkWidget*, GdkDragContext* context, int, int, GtkSelectionData* transfer, unsigned, unsigned time) {
           say(std::string("received ") + reinterpret_cast<const char*>(gtk_selection_data_get_text(transfer)));
           gtk_drag_finish(context, g_accepts, false, time);
       });
}

void show_window(void (*set_up)(GtkWidget*))
{
    GtkWidget* window = gtk_window_new(GTK_WINDOW_POPUP);
    gtk_window_move(GTK_WINDOW(window), 50, 50);
    gtk_window_resize(GTK_WINDOW(window), 200, 200);
    set_up(window);
    gtk_widget_show_now(window);
}

} // namespace

int main(int argc, char** argv)
{
    gtk_init(&argc, &argv);
    const std::string role = argv[1];
    for (int i = 2; i + 1 < argc; i += 2)
    {
        g_targets.push_back({ argv[i], 0, unsigned(g_data.size()) });
        g_data.push_back(g_strcompress(argv[i + 1]));
    }
    g_accepts = role == "accept";

    if (role == "copy")
        own_clipboard();
    else if (role == "keep")
        manage_clipboard();
    else
        show_window(role == "drag" ? make_source : make_target);
    say("ready");
    gtk_main();
}
