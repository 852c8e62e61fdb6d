#include "application/project/workspace_copies.h"

#include "base/app_paths.h"
#include "base/directory_scan.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/log.h"
#include "base/private_file.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <algorithm>

namespace
{

constexpr char extension[] = ".corvane-workspace";

std::string copies_folder()
{
    return get_data_path() + "/Workspaces";
}

// The start of the names of a project's copies.
std::string name_for(const std::string& project_path)
{
    return workspace_version(project_path) + '-';
}

std::string copy_path(const std::string& project_path, const std::string& version)
{
    return copies_folder() + '/' + name_for(project_path) + version + extension;
}

std::vector<file_info> list_copies(const std::string& project_path, memory_arena* arena)
{
    std::vector<file_info> copies;
    if (!get_data_path().empty())
        scan_dir(copies_folder(), name_for(project_path) + '*', false, nullptr, nullptr, &copies, arena);
    return copies;
}

value_array unsaved_texts(const value_map& workspace)
{
    value_array texts;
    const value_array* buffers = nullptr;
    if (get_child(workspace, "buffers", &buffers))
        std::ranges::copy_if(*buffers, std::back_inserter(texts), [](const value& buffer) {
            const_substring contents;
            return get_child(buffer, "contents", &contents);
        });
    return texts;
}

// Whatever no sheet shows gets a tab when the workspace is opened.
void add_missing_texts(const value_map& copy, value_map* workspace)
{
    const auto identity = [](const value& buffer) {
        std::pair<std::string, std::string> file_and_text;
        get_child(buffer, "file", &file_and_text.first);
        get_child(buffer, "contents", &file_and_text.second);
        return file_and_text;
    };
    const value_array present = unsaved_texts(*workspace);
    value& buffers = (*workspace)["buffers"];
    if (!buffers.is_array())
        buffers = value_array();
    for (const value& text : unsaved_texts(copy))
        if (std::ranges::find(present, identity(text), identity) == present.end())
            buffers.as_vector().push_back(text);
}

} // namespace

std::string workspace_version(const_substring text)
{
    char digits[33];
    md5hex(text.data(), text.size(), digits);
    return digits;
}

void keep_workspace_copy(const std::string& project_path, const std::string& version, const value& workspace)
{
    if (get_data_path().empty() || !workspace.is_map() || unsaved_texts(workspace.as_map()).empty())
        return;
    create_private_dir(copies_folder().c_str());
    const std::string path = copy_path(project_path, version);
    string_buffer text;
    write_pretty_value(workspace, &text);
    if (std::string reason; !write_private_file(path.c_str(), text.data(), text.size(), &reason))
        log_helper() << "Unable to write " << path << ": " << reason;
}

void drop_workspace_copy(const std::string& project_path, const std::string& version)
{
    delete_file(copy_path(project_path, version).c_str());
}

bool has_workspace_copies(const std::string& project_path)
{
    memory_arena arena(4096);
    return !list_copies(project_path, &arena).empty();
}

void drop_workspace_copies(const std::string& project_path)
{
    memory_arena arena(4096);
    for (const file_info& copy : list_copies(project_path, &arena))
        delete_file(copy.name.str().c_str());
}

void add_kept_texts(const std::string& project_path, value_map* workspace)
{
    memory_arena arena(4096);
    std::vector<file_info> copies = list_copies(project_path, &arena);
    std::ranges::sort(copies, std::greater(), &file_info::mtime);
    for (const file_info& copy : copies)
    {
        std::string text;
        value contents;
        if (!read_file(copy.name.str().c_str(), &text, INT64_MAX) || !parse_value(text, &contents) ||
            !contents.is_map())
            log_helper() << "Unable to read " << copy.name;
        else if (workspace->empty())
            *workspace = std::move(contents.as_map());
        else
            add_missing_texts(contents.as_map(), workspace);
    }
}
