#include "application/window/goto_files.h"

#include <unordered_map>

namespace
{

const_substring display_text(const catalogue::file& file, const_substring folder_name, bool with_folder,
                             string_buffer* out)
{
    if (!with_folder)
        return file.relative_path(out);
    return folder_name.empty() ? file.relative_path_with_root(out) : file.relative_path_with_prefix(folder_name, out);
}

} // namespace

void list_goto_files(const std::vector<sheet*>& tabs, const folder_files& folders,
                     std::vector<goto_anything_file_handler::file_entry>* out, memory_arena* arena)
{
    out->reserve(out->size() + tabs.size() + folders.files.size());

    // Clones have one path.
    std::unordered_multimap<std::string_view, size_t> tab_entries;
    for (size_t age = 1; age <= tabs.size(); ++age)
    {
        sheet* const tab = tabs[age % tabs.size()];
        const const_substring path = dupstr(tab->get_file_path(), arena);
        tab_entries.emplace(path.view(), out->size());
        out->push_back({ path.empty() ? dupstr(tab->get_name(), arena) : path, path, tab });
    }

    string_buffer buffer;
    for (const auto& [file, folder_name] : folders.files)
    {
        const const_substring path = dupstr(file->full_path(&buffer), arena);
        const const_substring text = dupstr(display_text(*file, folder_name, folders.several_folders, &buffer), arena);
        const auto [first, last] = tab_entries.equal_range(path.view());
        if (first == last)
            out->push_back({ text, path });
        for (auto tab = first; tab != last; ++tab)
            (*out)[tab->second].display = text;
    }
}
