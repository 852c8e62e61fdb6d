// GTK's widgets for the lines of a menu.
#pragma once

#include "px/detail/menu_tree.h"
#include "px/gtk/native_window.h"

#include <functional>

using menu_choice = std::function<void(const std::string& command)>;

// A GtkMenu that is empty until it opens, and is filled anew every time. So a large tree costs a new window nothing.
GtkWidget* new_menu(px_window_t* window, menu_share menu, menu_place place, menu_choice on_choice);
// An item that opens such a menu.
GtkWidget* new_submenu_item(px_window_t* window, menu_share menu, menu_place place, menu_choice on_choice);

void remove_all_items(GtkWidget* menu_shell);
