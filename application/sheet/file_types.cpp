#include "application/sheet/file_types.h"

#include "base/memory_arena.h"
#include "base/path.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

void build_file_type_map(px_file_filters* out, memory_arena* arena)
{
    const SyntaxManager& grammars = *SyntaxManager::instance();
    const auto keep = [arena](const std::wstring& text) { return dupstr0(toUtf8(text), arena); };

    px_file_filters types;
    for (const auto& [syntax, spec] : grammars.syntaxes())
    {
        std::vector<const_substring> extensions;
        for (const auto& [extension, hidden] : spec.extensions)
            if (!hidden)
                extensions.push_back(keep(extension));
        if (!extensions.empty())
            types.emplace_back(keep(grammars.nameForSyntaxFile(syntax)), std::move(extensions));
    }
    std::ranges::sort(types, path_less, &px_file_filters::value_type::first);
    out->insert(out->end(), types.begin(), types.end());
}

std::vector<std::string> ask_for_files(px_window_t* parent, unsigned further_flags)
{
    memory_arena arena(4096);
    px_file_filters types;
    build_file_type_map(&types, &arena);

    std::vector<std::string> paths;
    px_show_open_dialog(parent, types, get_virtual_current_directory(), px_open_multiple | further_flags, &paths);
    return paths;
}
