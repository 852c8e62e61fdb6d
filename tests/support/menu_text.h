#pragma once

#include "ui/window/menu_loader.h"

// The captions of a menu's items, as in  "File [Open, -, Save], Help".
inline std::string captions_of(const menu_item_t& menu)
{
    std::string text;
    for (const menu_item_t& item : menu.children)
    {
        text += (text.empty() ? "" : ", ") + item.caption;
        if (!item.children.empty())
            text += " [" + captions_of(item) + "]";
    }
    return text;
}

// The entries that take the place of an item such as "$macros".
inline menu_item_t dynamic_menu(const menu_loader& loader, const char* placeholder)
{
    menu_item_t entries;
    loader.build_menu({ .children = { { .command = placeholder } } }, &entries);
    return entries;
}
