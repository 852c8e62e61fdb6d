// Reads menus:  [{"caption": "File", "mnemonic": "F", "children": [{"command": "save", "args": {}}]}]
#pragma once

#include "px/menu.h"
#include "ui/settings/value.h"

class catalogue;

// Reads every package's file of that name at once, and merges them into *out. Those that cannot be read are logged.
// False when none could, and for a null catalogue.
bool load_value_for_menu(const char* name, const catalogue* packages, value* out);

// Appends the items of an array to the parent's children.
void load_menu_from_value(const value& items, menu_item_t* parent);

// False for what is no map, and for an item that is meant for another platform.
[[nodiscard]] bool load_menu_item_from_value(const value& v, menu_item_t* item);
