// The context menus of tabs and of the side bar's open files. Each returns when the menu has closed.
#pragma once

#include "px/geometry.h"
#include "ui/settings/value.h"

class catalogue;
struct px_window_t;

void show_tab_menu(px_window_t* window, const catalogue* packages, point position, int group, int index);

// The tabs are group and index.
void show_open_files_menu(px_window_t* window, point position, const std::vector<std::pair<int, int>>& tabs);

// For any other part of the window. The items are those of a menu file; null shows nothing.
void show_popup_menu(px_window_t* window, point position, const value& items);

// Fill in the arguments of a menu's commands: every member of that key, at any depth, gets the value.
void replace_key_in_value(const std::string& key, const value& replacement, value* tree);
void set_group_and_index(int group, int index, value* tree);
