#include "px/gtk/event_gate.h"
#include "px/gtk/menu_widgets.h"
#include "px/gtk/window_signals.h"

namespace
{

// GTK wants to know which device opened a menu, also when it was a work item that did.
GdkEvent* new_trigger_event(GdkWindow* view)
{
    if (g_current_event)
        return gdk_event_copy(g_current_event);
    GdkEvent* event = gdk_event_new(GDK_NOTHING);
    event->any.window = GDK_WINDOW(g_object_ref(view));
    gdk_event_set_device(event, gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default())));
    return event;
}

// Answers the command of the item that was chosen, or an empty one.
std::string choose(px_window_t* window, point position, menu_share root)
{
    std::string chosen;
    GtkWidget* menu =
        new_menu(window, std::move(root), menu_place::popup, [&](const std::string& command) { chosen = command; });
    // Its view destroys it, should the window close.
    const c_ptr<GtkWidget, g_object_unref> kept(g_object_ref_sink(menu));
    gtk_menu_attach_to_widget(GTK_MENU(menu), window->view, nullptr);
    gtk_style_context_add_class(gtk_widget_get_style_context(menu), GTK_STYLE_CLASS_CONTEXT_MENU);

    // An item is activated after the menu has hidden, but within the same turn of the loop.
    nested_loop loop;
    connect_signal(window, menu, "hide", [&] { loop.stop(); });

    GdkWindow* view = gtk_widget_get_window(window->view);
    const GdkRectangle place{ int(position.x), int(position.y), 1, 1 };
    gtk_menu_popup_at_rect(GTK_MENU(menu), view, &place, GDK_GRAVITY_SOUTH_EAST, GDK_GRAVITY_NORTH_WEST,
                           c_ptr<GdkEvent, gdk_event_free>(new_trigger_event(view)).get());
    // It does not open while another program holds the pointer.
    if (gtk_widget_get_visible(menu))
        run_while_open(window, loop);

    gtk_menu_shell_deactivate(GTK_MENU_SHELL(menu));
    gtk_widget_destroy(menu);
    return chosen;
}

} // namespace

void px_show_popup_menu(px_window_t* window, point position, menu_item_t root)
{
    const window_share open = window ? if_open(window->weak_from_this()) : nullptr;
    if (!open || !gtk_widget_get_mapped(window->view) || root.children.empty())
        return;
    const std::string command = choose(window, position, std::make_shared<menu_item_t>(std::move(root)));
    if (!window->closed)
        run_menu_command(command, window);
}
