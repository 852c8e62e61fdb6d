#include "px/gtk/click_count.h"

#include "px/geometry.h"
#include "px/window.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <cmath>

namespace
{

struct click
{
    XID window = 0; // 0 when it has taken away what it had hit
    unsigned button = 0;
    uint32_t time = 0; // the X server's, in milliseconds
    point position;
    int count = 0;
};

click g_last;

bool goes_on_with_last(const GdkEventButton& press)
{
    int max_time = 0, max_distance = 0;
    g_object_get(gtk_settings_get_default(), "gtk-double-click-time", &max_time, "gtk-double-click-distance",
                 &max_distance, nullptr);
    const point moved = point{ press.x_root, press.y_root } - g_last.position;
    return press.button == g_last.button && press.time - g_last.time <= uint32_t(max_time) &&
           std::abs(moved.x) <= max_distance && std::abs(moved.y) <= max_distance;
}

// An open menu also gets the presses beside it.
bool is_in_menu(const GdkEventButton& press)
{
    void* widget = nullptr;
    gdk_window_get_user_data(press.window, &widget);
    return widget && gtk_widget_get_ancestor(GTK_WIDGET(widget), GTK_TYPE_MENU_SHELL) && press.x >= 0 && press.y >= 0 &&
           press.x < gdk_window_get_width(press.window) && press.y < gdk_window_get_height(press.window);
}

} // namespace

bool count_press(const GdkEventButton& press)
{
    // A press beside an open menu only closes it, and begins no double click.
    if (GTK_IS_MENU_SHELL(gtk_grab_get_current()) && !is_in_menu(press))
    {
        g_last = { .count = 1 };
        return true;
    }
    const XID window = gdk_x11_window_get_xid(gdk_window_get_toplevel(press.window));
    const bool goes_on = goes_on_with_last(press);
    // One that is dropped does not count, so that whoever clicks on and on is heard again soon.
    if (goes_on && window != g_last.window)
        return false;
    g_last = { window, press.button, press.time, { press.x_root, press.y_root }, goes_on ? g_last.count + 1 : 1 };
    return true;
}

int get_click_count()
{
    return g_last.count <= 3 ? g_last.count : 1;
}

void px_drop_further_clicks()
{
    g_last.window = 0;
}
