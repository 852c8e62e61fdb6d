#include "zuradev/ui/text/syntax/syntax_menu.h"

#include "base/path.h"
#include "ui/model/command.h"
#include "ui/settings/value_writer.h"
#include "ui/window/menu_loader.h"
#include "zuradev/core/wide_string.h"

#include <strings.h>

namespace
{

struct MenuEntry
{
    std::string path, caption, package;
};

// Empty for a file that lies in no package.
std::string packageOf(const std::string& path)
{
    const size_t start = path.find('/') + 1, end = path.find('/', start);
    return end == std::string::npos ? "" : path.substr(start, end - start);
}

// On one line.
std::string escaped(const_substring name)
{
    string_buffer literal;
    write_string(name, &literal);
    return const_substring(literal).substr(1, literal.size() - 2).str();
}

std::vector<MenuEntry> entriesOf(const SyntaxManager::SyntaxMap& syntaxes)
{
    std::vector<MenuEntry> entries;
    for (const auto& [file, spec] : syntaxes)
    {
        const std::string path = toUtf8(file), name = toUtf8(spec.name);
        entries.push_back({ path, escaped(name.empty() ? base_name(path) : name), packageOf(path) });
    }
    std::ranges::sort(entries, {}, &MenuEntry::path);
    return entries;
}

// Nobody would look for C under "C++", or for XSL under "XML".
bool hasSubmenu(const std::string& package, const std::vector<MenuEntry>& entries)
{
    return !package.empty() && package != "XML" && package != "C++" &&
           std::ranges::count(entries, package, &MenuEntry::package) > 1;
}

void sortByCaption(menu_item_t* menu)
{
    std::ranges::stable_sort(menu->children, [](const menu_item_t& a, const menu_item_t& b) {
        return strcasecmp(a.caption.c_str(), b.caption.c_str()) < 0;
    });
    for (menu_item_t& child : menu->children)
        sortByCaption(&child);
}

menu_item_t grammarMenu(const std::vector<MenuEntry>& entries, const char* command)
{
    menu_item_t menu;
    for (const MenuEntry& entry : entries)
    {
        menu_item_t* parent =
            hasSubmenu(entry.package, entries) ? find_or_add_submenu(&menu, base_name(entry.package)) : &menu;
        parent->children.push_back({ .caption = entry.caption,
                                     .command = make_command_string(command, value_map{ { "syntax", entry.path } }),
                                     .checkbox = true });
    }
    sortByCaption(&menu);
    return menu;
}

} // namespace

void registerSyntaxMenu(const SyntaxManager::SyntaxMap& syntaxes, menu_loader* menus)
{
    const std::vector<MenuEntry> entries = entriesOf(syntaxes);
    menu_item_t assign = grammarMenu(entries, "assign_file_type");
    assign.caption = "Open all with current extension as...";
    menu_item_t root = grammarMenu(entries, "set_file_type");
    root.children.insert(root.children.begin(), { std::move(assign), { .caption = "-" } });
    menus->register_dynamic_menu("file_types", std::move(root));
}
