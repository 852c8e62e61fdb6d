#include "application/project/workspace_copies.h"

#include "application/project/damaged_file.h"
#include "application/project/project_file.h"
#include "base/app_paths.h"
#include "base/directory_scan.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/path.h"
#include "base/private_file.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"

#include <algorithm>

namespace
{

constexpr char copy_extension[] = ".corvane-workspace";
constexpr int64_t longest_of_strangers = 4 * 1024 * 1024;

std::string copies_folder()
{
    return get_data_path() + "/Workspaces";
}

// One for all paths that lead to the project.
std::string name_of_project(const std::string& path)
{
    const std::string folder = convert_from_native_path(project_folder(path));
    return workspace_version(make_full_path(folder, leaf_name(path)));
}

// Their names are that of the project and their own version. Either may be "*".
std::vector<file_info> list_copies(const std::string& project, const std::string& version, memory_arena* arena)
{
    std::vector<file_info> copies;
    if (!get_data_path().empty())
        scan_dir(copies_folder(), project + '-' + version + copy_extension, false, nullptr, nullptr, &copies, arena);
    return copies;
}

// Some are named by the path itself, although it leads through a link.
std::vector<file_info> list_copies_of(const std::string& project_path, memory_arena* arena)
{
    const std::string name = name_of_project(project_path), by_path = workspace_version(project_path);
    std::vector<file_info> copies = list_copies(name, "*", arena);
    if (by_path != name)
        std::ranges::copy(list_copies(by_path, "*", arena), std::back_inserter(copies));
    return copies;
}

std::string version_of(const file_info& copy)
{
    const std::string name = base_name(copy.name).str();
    return name.substr(name.find('-') + 1);
}

std::pair<std::string, std::string> file_and_text(const value& buffer)
{
    std::string file, text;
    get_child(buffer, "file", &file);
    get_child(buffer, "contents", &text);
    return { file, text };
}

void add_unsaved_texts(const value_map& workspace, value_array* texts)
{
    const value_array* buffers = nullptr;
    if (get_child(workspace, "buffers", &buffers))
        std::ranges::copy_if(*buffers, std::back_inserter(*texts), [](const value& buffer) {
            const_substring contents;
            return get_child(buffer, "contents", &contents);
        });
}

} // namespace

std::string workspace_version(const_substring text)
{
    char digits[33];
    md5hex(text.data(), text.size(), digits);
    return digits;
}

bool read_workspace_file(const std::string& path, std::string* text)
{
    memory_arena arena(4096);
    int64_t longest = longest_of_strangers;
    for (const file_info& copy : list_copies("*", "*", &arena))
        longest = std::max(longest, copy.size);
    return read_file(path.c_str(), text, uint64_t(longest));
}

bool is_own_workspace(const std::string& version)
{
    memory_arena arena(4096);
    return !list_copies("*", version, &arena).empty();
}

bool keep_workspace_copy(const std::string& project_path, const_substring text, std::string* reason)
{
    if (get_data_path().empty()) // in a test without one
        return true;
    create_private_dir(copies_folder().c_str());
    const std::string path =
        copies_folder() + '/' + name_of_project(project_path) + '-' + workspace_version(text) + copy_extension;
    if (write_private_file(path.c_str(), text.data(), text.size(), reason))
        return true;
    *reason = path + ": " + *reason;
    return false;
}

void drop_workspace_copies(const std::string& project_path, const std::string& versions, const std::string& kept)
{
    memory_arena arena(4096);
    for (const file_info& copy : list_copies_of(project_path, &arena))
        if (const std::string version = version_of(copy);
            versions.find(version) != std::string::npos && kept.find(version) == std::string::npos)
            delete_file(copy.name.str().c_str());
}

workspace_copies read_workspace_copies(const std::string& project_path)
{
    memory_arena arena(4096);
    std::vector<file_info> files = list_copies_of(project_path, &arena);
    std::ranges::sort(files, std::greater(), &file_info::mtime);
    workspace_copies copies;
    for (const file_info& file : files)
    {
        std::string text;
        value contents;
        if (read_file(file.name.str().c_str(), &text, INT64_MAX) && parse_value(text, &contents) &&
            has_known_documents(contents))
        {
            add_unsaved_texts(contents.as_map(), &copies.texts);
            if (copies.versions.empty())
                copies.newest = std::move(contents.as_map());
            copies.versions += ' ' + version_of(file);
        }
        else
            copies.damaged.push_back(file.name.str());
    }
    return copies;
}

const value* find_text(const value_array& texts, const value& text)
{
    const auto found = std::ranges::find(texts, file_and_text(text), file_and_text);
    return found != texts.end() ? &*found : nullptr;
}

void add_missing_texts(const value_array& texts, value_map* workspace)
{
    value_array present;
    add_unsaved_texts(*workspace, &present);
    for (const value& text : texts)
    {
        if (find_text(present, text))
            continue;
        value& buffers = (*workspace)["buffers"];
        if (!buffers.is_array())
            buffers = value_array();
        buffers.as_vector().push_back(text);
        present.push_back(text);
    }
}
