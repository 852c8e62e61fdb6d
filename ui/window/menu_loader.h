#pragma once

#include "px/menu.h"
#include "ui/settings/value.h"

class catalogue;

// Keeps the menu bar in step with the main menu's definition and with the dynamic menus: lists, such as that of the
// colour schemes, whose entries stand wherever a menu has an item with the command "$" and their id.
class menu_loader
{
public:
    enum dynamic_menu_flag : unsigned
    {
        checkboxes = 1,
        flat = 2, // no submenus for folders
        skip_default_package = 4,
    };

    // Changes between these two, which nest, rebuild the bar once. Any other change rebuilds it at once.
    void begin_update() { update_depth++; }
    void end_update();

    void set_menu(const value& definition);

    // The entries are the root's children.
    void register_dynamic_menu(const char* id, menu_item_t root);

    // An entry for each package file that fits the pattern. It runs the command with these arguments and with the
    // file's "Packages/..." path under argument_name.
    void build_dynamic_menu_from_catalogue(const char* id, const catalogue* packages, const_substring pattern,
                                           const_substring command, const_substring argument_name,
                                           const value_map& args, unsigned flags);

    // Appends copies of the children, with the dynamic menus in their places.
    void build_menu(const menu_item_t& from, menu_item_t* to) const;

    // Hands the bar to the platform, unless the definition is empty.
    void calculate_menu() const;

private:
    void changed();

    menu_item_t main_menu;
    std::map<std::string, menu_item_t> dynamic_menus;
    int update_depth = 0;
    bool dirty = false;
};

// The parent's child that has this caption and no command. When there is none, one is appended.
menu_item_t* find_or_add_submenu(menu_item_t* parent, const_substring caption);

// The application's menu loader, for pop-up menus with dynamic parts. Null until the packages are known.
inline menu_loader* g_menu_loader = nullptr;
