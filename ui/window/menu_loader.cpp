#include "ui/window/menu_loader.h"

#include "base/path.h"
#include "ui/model/command.h"
#include "ui/settings/catalogue.h"
#include "ui/window/menu_file.h"

namespace
{

bool is_in_default_package(const catalogue::file* file)
{
    string_buffer path;
    return file->relative_path(&path).begins_with("Default/");
}

menu_item_t* submenu_for_folder(menu_item_t* root, const catalogue::dir* folder)
{
    if (!folder->parent)
        return root;
    return find_or_add_submenu(submenu_for_folder(root, folder->parent), folder->name());
}

} // namespace

menu_item_t* find_or_add_submenu(menu_item_t* parent, const_substring caption)
{
    for (menu_item_t& child : parent->children)
        if (child.command.empty() && caption == child.caption)
            return &child;
    return &parent->children.emplace_back(menu_item_t{ .caption = caption.str() });
}

void menu_loader::end_update()
{
    if (--update_depth == 0 && std::exchange(dirty, false))
        calculate_menu();
}

void menu_loader::changed()
{
    begin_update();
    dirty = true;
    end_update();
}

void menu_loader::set_menu(const value& definition)
{
    main_menu = {};
    load_menu_from_value(definition, &main_menu);
    changed();
}

void menu_loader::register_dynamic_menu(const char* id, menu_item_t root)
{
    dynamic_menus[id] = std::move(root);
    changed();
}

void menu_loader::build_dynamic_menu_from_catalogue(const char* id, const catalogue* packages, const_substring pattern,
                                                    const_substring command, const_substring argument_name,
                                                    const value_map& args, unsigned flags)
{
    std::vector<const catalogue::file*> files;
    packages->scan(pattern, &files);
    if (flags & skip_default_package)
        std::erase_if(files, is_in_default_package);
    const bool nested = !(flags & flat) && std::ranges::any_of(files, [&](const catalogue::file* file) {
        return file->parent != files.front()->parent;
    });

    menu_item_t root;
    value file_args = args;
    for (const catalogue::file* file : files)
    {
        string_buffer path;
        file_args.as_map()[argument_name.str()] = file->relative_path_with_prefix("Packages", &path);
        menu_item_t* parent = nested ? submenu_for_folder(&root, file->parent) : &root;
        parent->children.push_back({ .caption = base_name(file->name).str(),
                                     .command = make_command_string(command, file_args),
                                     .checkbox = (flags & checkboxes) != 0 });
    }
    register_dynamic_menu(id, std::move(root));
}

void menu_loader::build_menu(const menu_item_t& from, menu_item_t* to) const
{
    for (const menu_item_t& item : from.children)
    {
        if (!item.command.starts_with('$'))
        {
            to->children.push_back({ item.caption, item.command, item.mnemonic, item.checkbox });
            build_menu(item, &to->children.back());
        }
        else if (const auto list = dynamic_menus.find(item.command.substr(1)); list != dynamic_menus.end())
            build_menu(list->second, to);
    }
}

void menu_loader::calculate_menu() const
{
    if (main_menu.children.empty())
        return;
    menu_item_t bar;
    build_menu(main_menu, &bar);
    px_set_menu(std::move(bar));
}
