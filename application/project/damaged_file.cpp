#include "application/project/damaged_file.h"

#include "base/file.h"
#include "base/path.h"
#include "ui/settings/value_conversion.h"

#include <algorithm>
#include <cerrno>

bool has_known_documents(const value& window)
{
    const auto is_known = [](const value& document) {
        const value* contents = nullptr;
        return document.is_map() && (!get_child(document, "contents", &contents) || contents->is_string());
    };
    const value* documents = nullptr;
    return window.is_map() && (!get_child(window, "buffers", &documents) ||
                               (documents->is_array() && std::ranges::all_of(documents->as_vector(), is_known)));
}

bool set_file_aside(const std::string& path, const std::string& word, std::string* outcome)
{
    const std::string first = path + '.' + word;
    std::string kept = first;
    for (int number = 2; file_write_time(kept.c_str()) != -1; number++)
        kept = first + ' ' + std::to_string(number);

    const bool renamed = rename_file(path.c_str(), kept.c_str());
    *outcome =
        renamed ? "It has been kept as " + display_path(kept) : "It could not be renamed: " + system_error_text(errno);
    return renamed;
}
