// The rules for what a menu shows when it opens.
#pragma once

#include "px/menu.h"

#include <memory>

enum class menu_place
{
    bar,
    popup, // shows an item without a command as a disabled remark
};

// An item that keeps its whole tree alive, since an open menu outlasts the setting of a new tree.
using menu_share = std::shared_ptr<const menu_item_t>;

inline menu_share child_of(const menu_share& menu, size_t index)
{
    return { menu, &menu->children[index] };
}

// One line of a menu that is about to open.
struct menu_line
{
    menu_share item;
    std::string caption;
    bool enabled = true;
    bool checked = false;
    std::vector<key_match_t> keys;
};

// Asks the delegate about the menu's items. Answers those that are visible, with separators only between two of them.
std::vector<menu_line> update_menu(const menu_share& menu, menu_place place, px_window_t* window);

void run_menu_command(const std::string& command, px_window_t* window);
