#include "px/gtk/menu_bar.h"

#include "px/gtk/key_translation.h"
#include "px/gtk/menu_widgets.h"
#include "px/gtk/window_placement.h"
#include "px/gtk/window_signals.h"

namespace
{

constexpr uint32_t windows_without_menus =
    px_window_secondary | px_window_modal | px_window_popup | px_window_borderless;

menu_share g_main_menu;

bool is_alt(const GdkEventKey& event)
{
    return event.keyval == GDK_KEY_Alt_L || event.keyval == GDK_KEY_Alt_R;
}

} // namespace

window_menu_bar::window_menu_bar(px_window_t* window) : window(window), bar(gtk_menu_bar_new())
{
    gtk_box_pack_start(window->column, bar, false, false, 0);
    connect_signal(window, bar, "deactivate", [this] {
        // Not yet: the chosen item has still to be activated.
        post_step(this->window, [this] {
            refresh();
            set_revealed(false);
        });
    });

    // GTK cannot close a menu once the bar has left its window.
    g_signal_connect_object(window->toplevel, "destroy", G_CALLBACK(gtk_menu_shell_deactivate), bar, G_CONNECT_SWAPPED);

    // This signal comes before the others, so it also tells of the input that the window's handler takes.
    for (GtkWidget* widget : { GTK_WIDGET(window->toplevel), window->view })
        connect_signal(window, widget, "event", [this](GdkEvent* event) {
            watch_input(*event);
            return false;
        });
    for (const char* signal : { "key-press-event", "key-release-event" })
        connect_signal(window, window->toplevel, signal, [this](GdkEventKey* event) {
            on_unused_key(*event);
            return false;
        });
}

void window_menu_bar::refresh()
{
    if (menus == g_main_menu || is_open() || window->has(windows_without_menus))
        return;
    menus = g_main_menu;

    const auto run = [window = window](const std::string& command) {
        run_menu_command(command, window);
        guarded(g_window_hooks.pre_paint);
    };
    window->placement->keep_content_area([&] {
        remove_all_items(bar);
        for (size_t i = 0; i < menus->children.size(); ++i)
        {
            GtkWidget* item = new_submenu_item(window, child_of(menus, i), menu_place::bar, run);
            gtk_widget_show(item);
            gtk_menu_shell_append(GTK_MENU_SHELL(bar), item);
        }
        update_visibility();
    });
}

void window_menu_bar::set_auto_hide(bool auto_hide)
{
    auto_hide_ = auto_hide;
    revealed = false;
    // On the screen the frame stays where the user has put it. Before that it is the content that has been placed.
    if (gtk_widget_get_visible(GTK_WIDGET(window->toplevel)))
        update_visibility();
    else
        window->placement->keep_content_area([this] { update_visibility(); });
}

double window_menu_bar::height() const
{
    int height = 0;
    if (!window->closed && gtk_widget_get_visible(bar))
        gtk_widget_get_preferred_height(bar, &height, nullptr);
    return height;
}

bool window_menu_bar::is_open() const
{
    return gtk_menu_shell_get_selected_item(GTK_MENU_SHELL(bar)) != nullptr;
}

bool window_menu_bar::is_mnemonic(uint32_t key) const
{
    return std::ranges::any_of(menus->children, [key](const menu_item_t& menu) {
        return key != 0 && g_unichar_tolower(key_from_name(menu.mnemonic.c_str())) == key;
    });
}

void window_menu_bar::update_visibility()
{
    gtk_widget_set_visible(bar, has_menus() && (!auto_hide_ || revealed));
}

void window_menu_bar::set_revealed(bool new_revealed)
{
    if (is_open())
        return;
    revealed = new_revealed;
    update_visibility();
}

void window_menu_bar::watch_input(const GdkEvent& event)
{
    switch (event.type)
    {
    case GDK_KEY_PRESS: alt_alone = is_alt(event.key) && translate_modifiers(event.key.state) == 0; break;
    case GDK_BUTTON_PRESS:
    case GDK_BUTTON_RELEASE:
    case GDK_SCROLL:
    case GDK_FOCUS_CHANGE: alt_alone = false; break;
    // All that is heard of a click with Alt that the window manager takes.
    case GDK_LEAVE_NOTIFY: alt_alone = false; return;
    default: return;
    }
    // The user has turned to something else. But the view must not move under a button that is held.
    if (revealed && !alt_alone && event.type != GDK_BUTTON_PRESS)
        post_step(window, [this] { set_revealed(false); });
}

void window_menu_bar::on_unused_key(const GdkEventKey& event)
{
    if (!auto_hide_ || !has_menus())
        return;
    if (event.type == GDK_KEY_RELEASE && is_alt(event) && std::exchange(alt_alone, false))
        return set_revealed(!revealed);

    const px_key_event_t key = translate_key(event);
    const bool opens_menu =
        key.modifiers == px_modifier_alt ? is_mnemonic(key.key) : key.modifiers == 0 && key.key == px_key_f1 + 9;
    if (key.pressed && opens_menu)
    {
        // GTK gets the key next, and opens menus only from a bar that has its place on the screen.
        set_revealed(true);
        gtk_container_check_resize(GTK_CONTAINER(window->toplevel));
    }
}

void px_set_menu(menu_item_t root)
{
    g_main_menu = std::make_shared<menu_item_t>(std::move(root));
    for (const window_share& window : open_windows())
        if (!window->closed)
            window->menu_bar->refresh();
}

void px_set_auto_hide_menu(px_window_t* window, bool auto_hide)
{
    if (!window->closed)
        window->menu_bar->set_auto_hide(auto_hide);
}

bool px_get_auto_hide_menu(px_window_t* window)
{
    return window->menu_bar->auto_hide();
}
