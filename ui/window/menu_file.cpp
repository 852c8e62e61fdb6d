#include "ui/window/menu_file.h"

#include "base/build_info.h"
#include "base/file.h"
#include "base/log.h"
#include "ui/input/map_entry.h"
#include "ui/settings/catalogue.h"
#include "ui/settings/merge_trees.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"

namespace
{

bool read_menu_file(const char* path, value* out)
{
    std::string text;
    if (!read_file(path, &text, max_settings_file_size))
    {
        log_helper() << "Unable to open " << path;
        return false;
    }
    int line = 0, column = 0;
    const char* message = "";
    if (parse_value(text, out, &line, &column, &message))
        return true;
    log_helper() << "Unable to parse value: " << message << " at " << path << ':' << line + 1 << ':' << column + 1;
    return false;
}

bool is_for_this_platform(const value& item)
{
    const_substring platform;
    if (!get_child(item, "platform", &platform))
        return true;
    return platform.begins_with("!") ? platform.substr(1) != platform_name : platform == platform_name;
}

} // namespace

bool load_value_for_menu(const char* name, const catalogue* packages, value* out)
{
    if (!packages)
        return false;
    std::vector<const catalogue::file*> files;
    packages->scan(name, &files);

    bool merged_any = false;
    for (const catalogue::file* file : files)
    {
        string_buffer path;
        file->full_path(&path);
        if (value items; read_menu_file(path.c_str(), &items))
        {
            merge_trees(out, &items);
            merged_any = true;
        }
    }
    return merged_any;
}

void load_menu_from_value(const value& items, menu_item_t* parent)
{
    if (!items.is_array())
        return;
    for (const value& v : items.as_vector())
        if (menu_item_t item; load_menu_item_from_value(v, &item))
            parent->children.push_back(std::move(item));
}

bool load_menu_item_from_value(const value& v, menu_item_t* item)
{
    if (!v.is_map() || !is_for_this_platform(v))
        return false;
    get_child(v, "caption", &item->caption);
    get_child(v, "mnemonic", &item->mnemonic);
    item->command = command_of_entry(v);
    get_child(v, "checkbox", &item->checkbox);
    if (const value* children = nullptr; get_child(v, "children", &children))
        load_menu_from_value(*children, item);
    return true;
}
