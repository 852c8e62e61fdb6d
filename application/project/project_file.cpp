#include "application/project/project_file.h"

#include "base/file.h"
#include "base/path.h"
#include "base/real_folder.h"
#include "ui/settings/changed_list.h"
#include "ui/settings/commented_map.h"
#include "ui/settings/error.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

namespace
{

struct stored_project
{
    std::string text;
    value contents;
};

bool load(const std::string& path, stored_project* out, std::string* complaint)
{
    if (!read_file(path.c_str(), &out->text, max_settings_file_size))
    {
        *complaint = "Unable to read project " + path;
        return false;
    }

    error failure{ .operation = "parse project" };
    if (parse_value(out->text, path, &out->contents, &failure))
    {
        if (out->contents.is_map())
            return true;
        failure.message = "Expected a map";
        failure.add_context(path, -1, -1);
    }
    *complaint = failure.format();
    return false;
}

bool refuse(const std::string& path, const std::string& reason, std::string* complaint)
{
    *complaint = "Unable to write project " + path + "\n\n" + reason;
    return false;
}

// A file that is missing or empty has nothing to lose.
bool load_before_writing(const std::string& path, stored_project* out, std::string* complaint)
{
    std::string reason;
    return file_size(path.c_str()) <= 0 || load(path, out, &reason) || refuse(path, reason, complaint);
}

bool replace(const std::string& path, const stored_project& old, const value_map& project, std::string* complaint)
{
    string_buffer text;
    if (old.contents.is_map())
        write_edited_map(old.text, project, &text);
    else
        write_pretty_value(project, &text);

    std::string reason;
    return write_file_unasked(path.c_str(), text.data(), text.size(), &reason) || refuse(path, reason, complaint);
}

value_array folder_entries(const value& project)
{
    const value* folders = project.is_map() ? find_folders(project.as_map()) : nullptr;
    return folders && folders->is_array() ? folders->as_vector() : value_array();
}

} // namespace

std::string project_folder(const std::string& path)
{
    // The project file itself may be a link until it is written.
    return real_folder(branch_path(path).str() + "/.");
}

bool read_project_file(const std::string& path, value* project, std::string* complaint)
{
    stored_project stored;
    if (!load(path, &stored, complaint))
        return false;
    *project = std::move(stored.contents);
    return true;
}

bool write_project_file(const std::string& path, const value_map& project, std::string* complaint)
{
    stored_project old;
    return load_before_writing(path, &old, complaint) && replace(path, old, project, complaint);
}

const value* find_folders(const value_map& in)
{
    const value* folders = nullptr;
    if (!get_child(in, "folders", &folders))
        get_child(in, "project", &folders);
    return folders;
}

value with_changed_folders(value project, const value& before, const value& after)
{
    const value_array old_entries = folder_entries(before), new_entries = folder_entries(after);
    if (old_entries == new_entries)
        return project;

    value_map changed;
    project.copy_to(&changed);
    value_array folders = with_changed_entries(folder_entries(project), old_entries, new_entries);
    changed.erase("folders");
    // Without any, an empty list keeps those under the older name from coming back.
    if (!folders.empty() || changed.contains("project"))
        changed["folders"] = std::move(folders);
    return changed;
}
