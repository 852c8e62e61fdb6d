#include "application/window/open_places.h"

#include "application/find/file_search.h"
#include "application/window/edit_window.h"
#include "application/window/results_tab.h"
#include "application/window/sheet_paths.h"
#include "application/window/window_folders.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

void add_document(const sheet& tab, search_spec* spec)
{
    const TextBuffer& buffer = tab.get_buffer();
    const std::string path = tab.get_file_path();
    const std::string name = path.empty() ? untitled_name(tab) : path;
    const bool is_wanted = spec->scope.places.open_files;
    if (is_wanted)
        spec->scope.open_names.push_back(name);

    // A file may also turn up in a folder.
    const bool needs_copy = path.empty() ? is_wanted : buffer.isDirty() && !buffer.isReading();
    if (needs_copy && !spec->unsaved_texts.contains(name))
        spec->unsaved_texts.emplace(name, buffer.str());
}

void add_folders(const folder_list& folders, search_scope* scope)
{
    for (int index = 0; index < folders.size(); ++index)
        scope->open_folders.push_back(folders.get_mount_point(index).str());
    std::vector<const catalogue::file*> files;
    folders.scan_all_ignore_binary(&files);
    scope->open_names.reserve(scope->open_names.size() + files.size());
    string_buffer buffer;
    for (const catalogue::file* file : files)
        scope->open_names.push_back(file->full_path(&buffer).str());
}

} // namespace

void add_open_places(const edit_window& window, search_spec* spec)
{
    for (const sheet* tab : window.get_sheets())
        if (!is_results_tab(*tab))
            add_document(*tab, spec);
    if (const folder_list* folders = window.folders().list(); folders && spec->scope.places.open_folders)
        add_folders(*folders, &spec->scope);
}
