#include "application/project/workspace_copies.h"

#include "application/project/damaged_file.h"
#include "application/project/project_file.h"
#include "base/app_paths.h"
#include "base/directory_scan.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/log.h"
#include "base/path.h"
#include "base/private_file.h"
#include "base/real_folder.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <algorithm>
#include <filesystem>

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
        scan_dir(copies_folder(), name_for(project_path) + '*' + extension, false, nullptr, nullptr, &copies, arena);
    return copies;
}

bool write_copy(const std::string& path, const value& workspace, std::string* reason)
{
    create_private_dir(copies_folder().c_str());
    string_buffer text;
    write_pretty_value(workspace, &text);
    return write_private_file(path.c_str(), text.data(), text.size(), reason);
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

std::pair<std::string, std::string> file_and_text(const value& buffer)
{
    std::string file, text;
    get_child(buffer, "file", &file);
    get_child(buffer, "contents", &text);
    return { file, text };
}

// Null when there is none of that file.
const value* find_text(const value_array& texts, const value& text)
{
    const auto found = std::ranges::find(texts, file_and_text(text), file_and_text);
    return found != texts.end() ? &*found : nullptr;
}

// Both folders are real ones. Hidden files are for programs, and some run what theirs say, as git does.
bool is_plainly_below(const std::string& folder, const std::string& file_folder, const std::string& file)
{
    namespace fs = std::filesystem;
    const fs::path name = fs::path(follow_links(file.c_str())).filename();
    const fs::path way = (fs::path(file_folder) / name).lexically_relative(folder);
    std::error_code failure;
    return fs::is_directory(convert_from_native_path(file_folder), failure) && !way.empty() &&
           std::ranges::none_of(way, [](const fs::path& step) { return step.native().starts_with('.'); });
}

// Where a save may go without a question. The user's own copy of the text remembers that. Of a stranger's, the present
// place counts, whatever the workspace says.
std::string folder_of_text(const value* own, std::string folder)
{
    if (own)
        get_child(*own, "file_folder", &folder);
    return folder;
}

void part_from_file(value_map* buffer, const std::string& file)
{
    value_map options;
    get_child(*buffer, "settings", &options);
    options["name"] = "Unsaved: " + display_path(file);
    (*buffer)["settings"] = std::move(options);
    buffer->erase("file");
}

// Such a text closes without a question, whatever has been typed into it.
void forget_scratch(value_map* buffer)
{
    const auto options = buffer->find("settings");
    if (options != buffer->end() && options->second.is_map())
        options->second.as_map().erase("scratch");
}

void replace_settings(const value_map& wanted, value_map* sheet)
{
    value_map options, own_settings;
    get_child(*sheet, "settings", &options);
    get_child(options, "settings", &own_settings);
    for (const auto& [name, setting] : wanted)
        own_settings[name] = setting;
    options["settings"] = std::move(own_settings);
    (*sheet)["settings"] = std::move(options);
}

void replace_settings_of_sheets(const value_map& wanted, value_map* group)
{
    for (const char* key : { "sheets", "views" })
        if (const auto sheets = group->find(key); sheets != group->end() && sheets->second.is_array())
            for (value& sheet : sheets->second.as_vector())
                if (sheet.is_map())
                    replace_settings(wanted, &sheet.as_map());
}

// Whatever no sheet shows gets a tab when the workspace is opened.
void add_missing_texts(const value_map& copy, value_map* workspace)
{
    const value_array present = unsaved_texts(*workspace);
    value& buffers = (*workspace)["buffers"];
    if (!buffers.is_array())
        buffers = value_array();
    for (const value& text : unsaved_texts(copy))
        if (!find_text(present, text))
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
    const std::string path = copy_path(project_path, version);
    if (std::string reason; !write_copy(path, workspace, &reason))
        log_helper() << "Unable to write " << path << ": " << reason;
}

bool keep_only_workspace_copy(const std::string& project_path, const value& workspace, std::string* reason)
{
    memory_arena arena(4096);
    const std::vector<file_info> former = list_copies(project_path, &arena);
    const std::string path = copy_path(project_path, "only");
    if (!write_copy(path, workspace, reason))
        return false;
    for (const file_info& copy : former)
        if (copy.name != path)
            delete_file(copy.name.str().c_str());
    return true;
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

std::vector<value_map> read_workspace_copies(const std::string& project_path, std::vector<std::string>* damaged)
{
    memory_arena arena(4096);
    std::vector<file_info> files = list_copies(project_path, &arena);
    std::ranges::sort(files, std::greater(), &file_info::mtime);
    std::vector<value_map> copies;
    for (const file_info& file : files)
    {
        std::string text;
        value contents;
        if (read_file(file.name.str().c_str(), &text, INT64_MAX) && parse_value(text, &contents) &&
            has_known_documents(contents))
            copies.push_back(std::move(contents.as_map()));
        else
            damaged->push_back(file.name.str());
    }
    return copies;
}

void part_strange_texts_from_files(const std::string& project_path, const std::vector<value_map>& copies,
                                   value_map* workspace)
{
    const auto buffers = workspace->find("buffers");
    if (buffers == workspace->end() || !buffers->second.is_array())
        return;
    const std::string folder = branch_path(project_path).str(), real_project_folder = project_folder(project_path);
    const bool is_own = std::ranges::find(copies, *workspace) != copies.end();
    value_array own_texts;
    for (const value_map& copy : copies)
        std::ranges::move(unsaved_texts(copy), std::back_inserter(own_texts));
    for (value& buffer : buffers->second.as_vector())
    {
        if (!is_own && buffer.is_map())
            forget_scratch(&buffer.as_map());
        std::string name;
        const_substring contents;
        if (!get_child(buffer, "contents", &contents) || !get_child(buffer, "file", &name) || name.empty())
            continue;
        const std::string file = make_full_path(folder, name);
        // Looked up once: whoever shares the project may change a link at any moment.
        const std::string file_folder = real_folder(file);
        const value* const own = find_text(own_texts, buffer);
        if (own || is_plainly_below(real_project_folder, file_folder, file))
            buffer.as_map()["file_folder"] = folder_of_text(own, file_folder);
        else
            part_from_file(&buffer.as_map(), file);
    }

    const auto groups = workspace->find("groups");
    if (is_own || groups == workspace->end() || !groups->second.is_array())
        return;
    const value_map wanted = settings_for_strange_text(project_path);
    for (value& group : groups->second.as_vector())
        if (group.is_map())
            replace_settings_of_sheets(wanted, &group.as_map());
}

value_map settings_for_strange_text(const std::string& project_path)
{
    return { { "default_dir", branch_path(project_path).str() },
             { folder_of_strange_text, project_folder(project_path) } };
}

void add_kept_texts(const std::vector<value_map>& copies, value_map* workspace)
{
    for (const value_map& copy : copies)
        if (workspace->empty())
            *workspace = copy;
        else
            add_missing_texts(copy, workspace);
}
