#include "application/window/tab_menus.h"

#include "ui/model/command.h"
#include "ui/settings/value_conversion.h"
#include "ui/window/menu_file.h"

void show_tab_menu(px_window_t* window, const catalogue* packages, point position, int group, int index)
{
    value items;
    if (!load_value_for_menu("Tab Context.corvane-menu", packages, &items))
        return;
    set_group_and_index(group, index, &items);
    show_popup_menu(window, position, items);
}

void show_popup_menu(px_window_t* window, point position, const value& items)
{
    if (items.is_null())
        return;
    menu_item_t root;
    load_menu_from_value(items, &root);
    px_show_popup_menu(window, position, std::move(root));
}

void show_open_files_menu(px_window_t* window, point position, const std::vector<std::pair<int, int>>& tabs)
{
    const std::string close = make_command_string("close_by_indices", value_map{ { "indices", to_value(tabs) } });
    px_show_popup_menu(window, position, { .children = { { .caption = "Close", .command = close } } });
}

void replace_key_in_value(const std::string& key, const value& replacement, value* tree)
{
    if (tree->is_array())
        for (value& element : tree->as_vector())
            replace_key_in_value(key, replacement, &element);
    if (!tree->is_map())
        return;
    for (auto& [name, member] : tree->as_map())
    {
        if (name == key)
            member = replacement;
        else
            replace_key_in_value(key, replacement, &member);
    }
}

void set_group_and_index(int group, int index, value* tree)
{
    replace_key_in_value("group", group, tree);
    replace_key_in_value("index", index, tree);
}
