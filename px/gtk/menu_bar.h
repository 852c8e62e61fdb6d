#pragma once

#include "px/detail/menu_tree.h"
#include "px/gtk/native_window.h"

// The main menu above one window's view.
class window_menu_bar
{
public:
    // Keys reach the bar only when the handlers that were connected to the window before have left them alone.
    explicit window_menu_bar(px_window_t* window);

    // Takes over the latest main menu, unless one of the bar's menus is open: then when that closes.
    void refresh();

    bool auto_hide() const { return auto_hide_; }
    void set_auto_hide(bool auto_hide);

    // 0 while it is hidden.
    double height() const;

private:
    bool is_open() const;
    bool has_menus() const { return menus && menus->is_submenu(); }
    bool is_mnemonic(uint32_t key) const;
    void update_visibility();
    void set_revealed(bool revealed);

    void watch_input(const GdkEvent& event);
    void on_unused_key(const GdkEventKey& event);

    px_window_t* const window;
    GtkWidget* const bar;
    menu_share menus;
    bool auto_hide_ = false;
    bool revealed = false;  // a bar that hides is out for the moment
    bool alt_alone = false; // nothing else has been pressed since Alt
};
