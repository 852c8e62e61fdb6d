// The snippets as menu items and as key bindings.
#include "base/log.h"
#include "px/keys.h"
#include "ui/input/binding_map.h"
#include "ui/model/command.h"
#include "ui/window/menu_loader.h"
#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

#include <span>

namespace
{

std::string commandFor(const Snippet& snippet)
{
    return make_command_string("insert_snippet", value_map{ { "name", toUtf8(snippet.fileName) } });
}

binding bindingFor(const Snippet& snippet)
{
    binding bound;
    for (const wchar_t c : snippet.tabTrigger)
        bound.keys.push_back({ 0, 0, uint32_t(c) });
    bound.keys.push_back({ px_key_tab, 0, 0 });
    bound.command = commandFor(snippet);
    if (!snippet.scope.empty())
        bound.context.push_back({ "selector", context_operator::equal, toUtf8(snippet.scope), true });
    return bound;
}

// Later bindings are tried first, so the longer trigger and the one with a scope come later.
bool cmp_binding_keys(const Snippet* a, const Snippet* b)
{
    const auto key = [](const Snippet* s) {
        return std::tuple(s->tabTrigger.size(), s->tabTrigger.view(), s->scope.view());
    };
    return key(a) < key(b);
}

} // namespace

void SnippetManager::extractMenu(menu_item_t* root) const
{
    for (const auto& [name, snippet] : snippets)
    {
        const std::string path = toUtf8(name);
        std::vector<const_substring> parts;
        zevur::split(path, "/", parts);
        if (parts.size() < 3 || parts[1] == "Default")
            continue;

        menu_item_t* menu = root;
        for (const const_substring folder : std::span(parts).subspan(1, parts.size() - 2))
            menu = find_or_add_submenu(menu, folder);
        menu->children.push_back({ toUtf8(snippet->description), commandFor(*snippet) });
    }
}

void SnippetManager::extractBindings(binding_map* map) const
{
    std::map<const Snippet*, int, decltype(&cmp_binding_keys)> sharers(cmp_binding_keys);
    for (const auto& [name, snippet] : snippets)
    {
        if (snippet->tabTrigger.size() >= binding::max_keys)
            log_helper() << "tab trigger too long: " << snippet->tabTrigger;
        else if (!snippet->tabTrigger.empty())
            ++sharers[snippet.get()];
    }
    for (const auto& [snippet, count] : sharers)
        if (count == 1)
            map->add_binding(bindingFor(*snippet));
}
