#include "application/project/strange_workspace.h"

#include "application/project/project_file.h"
#include "application/project/workspace_copies.h"
#include "base/file.h"
#include "base/path.h"
#include "base/real_folder.h"
#include "ui/settings/value_conversion.h"

#include <algorithm>
#include <filesystem>

namespace
{

// The keys of each map, and the form of an array's elements. Null stands for whatever there is.
const value& form_of_tabs()
{
    static const value view =
        value_map{ { "buffer_size", {} }, { "selection", {} }, { "translation.x", {} }, { "translation.y", {} } };
    static const value sheets =
        value_array{ value_map{ { "type", {} }, { "buffer", {} }, { "file", {} }, { "settings", view } } };
    static const value buffer = value_map{ { "file", {} },
                                           { "contents", {} },
                                           { "encoding", {} },
                                           { "holds_unread_bytes", {} },
                                           { "settings", value_map{ { "line_ending", {} } } } };
    static const value form = value_map{
        { "layout", {} },
        { "selected_group", {} },
        { "groups", value_array{ value_map{ { "selected", {} }, { "sheets", sheets }, { "views", sheets } } } },
        { "buffers", value_array{ buffer } },
    };
    return form;
}

value reduce(const value& whole, const value& form)
{
    if (form.is_null())
        return whole;
    if (form.is_array())
    {
        value_array elements;
        if (whole.is_array())
            for (const value& element : whole.as_vector())
                elements.push_back(reduce(element, form.as_vector().front()));
        return elements;
    }
    value_map members;
    for (const auto& [key, part] : form.as_map())
        if (const value* found = nullptr; get_child(whole, key, &found))
            members[key] = reduce(*found, part);
    return members;
}

// Both folders are real ones. Hidden files are for programs, and some run what theirs say, as git does.
bool is_plainly_below(const std::string& folder, const std::string& file_folder, const std::string& file)
{
    namespace fs = std::filesystem;
    const fs::path name = fs::path(follow_links(file.c_str())).filename();
    const fs::path way = (fs::path(file_folder) / name).lexically_relative(folder);
    return !way.empty() &&
           std::ranges::none_of(way, [](const fs::path& step) { return step.native().starts_with('.'); });
}

void settle(value_map* text, const std::string& file, const std::string& project_folder)
{
    // Looked up once: whoever shares the project may change a link at any moment.
    const std::string file_folder = real_folder(file);
    // A save creates a file unasked, and make prefers a new GNUmakefile to the Makefile.
    if (file_exists(file.c_str()) && is_plainly_below(project_folder, file_folder, file))
    {
        (*text)["file_folder"] = file_folder;
        return;
    }
    text->erase("file");
    value_map settings;
    get_child(*text, "settings", &settings);
    settings["name"] = "Unsaved: " + display_path(file);
    (*text)["settings"] = std::move(settings);
}

} // namespace

value_map list_of_tabs(const value& workspace, const std::string& project_path, const value_array& own_texts)
{
    const std::string named_folder = branch_path(project_path).str(), folder = project_folder(project_path);
    value_map tabs = std::move(reduce(workspace, form_of_tabs()).as_map());
    const auto buffers = tabs.find("buffers");
    if (buffers == tabs.end())
        return tabs;
    for (value& buffer : buffers->second.as_vector())
    {
        std::string file;
        const_substring contents;
        if (!get_child(buffer, "contents", &contents))
            continue;
        if (const value* own = find_text(own_texts, buffer))
            buffer = *own;
        else if (get_child(buffer, "file", &file) && !file.empty())
            settle(&buffer.as_map(), make_full_path(named_folder, file), folder);
    }
    return tabs;
}
