// The menus as the platform layer keeps them, and the rules for what one shows when it opens.
#pragma once

#include "px/menu.h"

#include <string>

enum class menu_place
{
    bar,
    popup, // shows an item without a command as a disabled remark
};

// A menu_item_t that owns its texts.
struct menu_node
{
    explicit menu_node(const menu_item_t& item, menu_place place = menu_place::bar);

    bool is_separator() const { return caption == "-"; }
    bool is_submenu() const { return !children.empty(); }

    std::string caption, command, mnemonic;
    bool checkbox;
    menu_place place;
    std::vector<std::shared_ptr<const menu_node>> children;
};

// An open menu keeps its part of the tree alive when a new tree is set.
using menu_share = std::shared_ptr<const menu_node>;

// One line of a menu that is about to open.
struct menu_line
{
    menu_share node;
    std::string caption;
    bool enabled = true;
    bool checked = false;
    std::vector<key_match_t> keys;
};

// Asks the delegate about the menu's items. Answers those that are visible, with separators only between two of them.
std::vector<menu_line> update_menu(const menu_node& menu, px_window_t* window);

void run_menu_command(const std::string& command, px_window_t* window);
