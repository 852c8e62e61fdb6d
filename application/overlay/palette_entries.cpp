#include "application/overlay/palette_entries.h"

#include "ui/control/find_commands.h"
#include "ui/control/routing.h"
#include "ui/settings/value_conversion.h"
#include "ui/window/bound_command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/token/typing_scope.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

command_t make_entry(std::string caption, const char* name, const char* key, value argument)
{
    return { std::move(caption), make_command_string(name, value_map{ { key, std::move(argument) } }) };
}

void add_grammars(std::vector<command_t>* out)
{
    if (!SyntaxManager::alive())
        return;
    for (const auto& [path, grammar] : SyntaxManager::instance()->syntaxes())
        if (!grammar.name.empty())
            out->push_back(make_entry("Syntax: " + toUtf8(grammar.name), "set_file_type", "syntax", toUtf8(path)));
}

void add_snippets(const TextBufferView& view, std::vector<command_t>* out)
{
    if (!SnippetManager::alive() || view.selectionSet().empty())
        return;
    std::vector<Snippet*> snippets;
    const int64_t caret = view.selectionSet().front().b;
    SnippetManager::instance()->extractSnippets(wordScope(view.buffer()->storage(), { caret, caret }), &snippets);
    for (const Snippet* snippet : snippets)
        out->push_back(make_entry("Snippet: " + toUtf8(snippet->description), "insert_snippet", "name",
                                  toUtf8(snippet->fileName)));
}

bool applies(const command_t& entry, control* root)
{
    const auto holds = [root](const context_match& condition) {
        return bool(route_message_using_input_focus(query_context_message{ &condition }, root));
    };
    const_substring name;
    value args;
    if (!std::ranges::all_of(entry.context, holds) || !parse_command(entry.command, &name, &args))
        return false;
    return std::ranges::any_of(find_commands_using_input_focus(name, root),
                               [&](command* c) { return c->is_visible(args) && c->is_enabled(args); });
}

bool sorts_before(const command_t& a, const command_t& b)
{
    const int order = const_substring(a.caption).icompare(b.caption);
    return order != 0 ? order < 0 : a.command < b.command;
}

} // namespace

std::vector<command_t> collect_palette_entries(control* root, command_palette_command_source* source,
                                               const TextBufferView* view)
{
    std::vector<command_t> entries;
    if (g_command_loader)
        entries = g_command_loader->commands();
    if (source)
        source->extract_command_palette_entries(&entries);
    add_grammars(&entries);
    if (view)
        add_snippets(*view, &entries);

    std::erase_if(entries, [root](const command_t& entry) { return !applies(entry, root); });
    std::ranges::sort(entries, sorts_before);
    return entries;
}

void add_build_palette_entries(const value& build_system, bool is_of_project, std::vector<command_t>* out)
{
    if (!build_system.is_map())
        return;
    out->push_back({ "Build: Build", "build" });
    if (const value_array* variants = nullptr; get_child(build_system, "variants", &variants))
        for (const value& variant : *variants)
            if (std::string name; get_child(variant, "name", &name))
            {
                out->push_back(make_entry("Build: " + name, "build", "variant", name));
                out->back().is_of_project = is_of_project;
            }
    out->push_back(make_entry("Build: Cancel", "exec", "kill", true));
}

void exec_command(const_substring command, control* root)
{
    const_substring name;
    value args;
    if (parse_bound_command(command, &name, &args))
        route_message_using_input_focus(run_command_message{ name, args }, root);
}
