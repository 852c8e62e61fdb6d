#include "application/project/folder_list.h"

#include "application/project/folder_rows.h"
#include "base/path.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/core/notification_manager.h"

namespace
{

// Behind the packages, and behind the files that the user opens.
constexpr int scan_priority = 1;

using pattern_list = std::vector<parsed_pattern>;

// The empty pattern, which is also what an element that is no string leaves behind, would hide everything.
pattern_list read_patterns(const value* list)
{
    pattern_list patterns;
    if (list)
        from_value(*list, &patterns);
    std::erase_if(patterns, [](const parsed_pattern& pattern) { return pattern.text.empty(); });
    return patterns;
}

struct common_patterns
{
    explicit common_patterns(const settings& layer)
        : excluded_files(read_patterns(layer.find("file_exclude_patterns"))),
          excluded_folders(read_patterns(layer.find("folder_exclude_patterns"))),
          binary_files(read_patterns(layer.find("binary_file_patterns")))
    {}

    const pattern_list excluded_files;
    const pattern_list excluded_folders;
    const pattern_list binary_files;
};

include_exclude_filter also_excluding(const pattern_list& excluded, include_exclude_filter filter)
{
    filter.exclude.insert(filter.exclude.begin(), excluded.begin(), excluded.end());
    return filter;
}

// The kind is "file" or "folder".
include_exclude_filter read_filter(const value_map& entry, const std::string& kind)
{
    const value *include = nullptr, *exclude = nullptr;
    get_child(entry, kind + "_include_patterns", &include);
    get_child(entry, kind + "_exclude_patterns", &exclude);
    return { read_patterns(include), read_patterns(exclude) };
}

void write_filter(const include_exclude_filter& filter, const std::string& kind, value_map* entry)
{
    if (!filter.include.empty())
        set_child(*entry, kind + "_include_patterns", filter.include);
    if (!filter.exclude.empty())
        set_child(*entry, kind + "_exclude_patterns", filter.exclude);
}

std::string resolve_path(const_substring written, const_substring base)
{
    std::string path = convert_from_native_path(written);
    while (path.size() > 1 && path.back() == '/')
        path.pop_back();
    return base.empty() ? path : make_full_path(base, path);
}

const_substring path_from(const_substring base, const_substring path)
{
    const const_substring relative = make_relative_path(base, path);
    // A subfolder that is really called "~" must not be read back as the home folder.
    return !relative.empty() && relative.front() == '~' ? path : relative;
}

class mount_point_loaded_callback final : public catalogue_loaded_callback
{
public:
    mount_point_loaded_callback(SP<folder_list> owner, std::string message, bool silent)
        : owner(std::move(owner)), message(std::move(message)), silent(silent)
    {}

    void catalogue_loaded(catalogue* loaded) override
    {
        const bool is_still_open = owner->ref_count() > 1;
        if (!silent && is_still_open)
            NotificationManager::instance()->statusMessage(message + display_path(loaded->root()->path) + " (" +
                                                           std::to_string(loaded->get_total_num_files()) + " files)");
    }

private:
    const SP<folder_list> owner;
    const std::string message;
    const bool silent;
};

} // namespace

folder_list::folder_list(px_file_system* file_system, SP<settings> patterns)
    : file_system(file_system), pattern_settings(std::move(patterns)), data_source(new folder_list_data_source(this))
{
    pattern_settings->add_on_change(this, [this] { settings_changed(); });
}

folder_list::~folder_list()
{
    pattern_settings->clear_on_change(this);
    for (const folder& each : folders)
        data_source->remove_source(each.source.get(), true);
}

bool folder_list::add_directory(const_substring path, bool silent, const include_exclude_filter& file_filter,
                                const include_exclude_filter& folder_filter, const std::string& name)
{
    value_map entry = { { "path", path } };
    if (!name.empty())
        entry["name"] = name;
    write_filter(file_filter, "file", &entry);
    write_filter(folder_filter, "folder", &entry);
    return add_entry(path, silent, std::move(entry), "");
}

bool folder_list::add_entry(const_substring path, bool silent, value_map entry, const_substring base)
{
    if (std::ranges::find(folders, path, &folder::path) != folders.end())
        return false;
    if (!silent)
        NotificationManager::instance()->statusMessage("Adding folder " + display_path(path) + "...");

    std::string name;
    get_child(entry, "name", &name);
    const include_exclude_filter file_filter = read_filter(entry, "file"), folder_filter = read_filter(entry, "folder");
    const common_patterns common(*pattern_settings);
    const auto cat = make_sp<catalogue>(
        file_system, path, also_excluding(common.excluded_files, file_filter),
        also_excluding(common.excluded_folders, folder_filter), common.binary_files, default_file_compare,
        std::make_unique<mount_point_loaded_callback>(this, "Added folder ", silent), scan_priority);
    folders.push_back({ name, cat, std::make_unique<folder_catalogue_data_source>(cat, name, *this), file_filter,
                        folder_filter, std::move(entry), base.str() });
    data_source->add_source(folders.back().source.get(), true);
    report_change();
    return true;
}

void folder_list::remove_directory(const_substring path)
{
    if (const auto found = std::ranges::find(folders, path, &folder::path); found != folders.end())
    {
        data_source->remove_source(found->source.get(), true);
        folders.erase(found);
    }
    report_change();
}

void folder_list::refresh()
{
    for (const folder& each : folders)
        each.cat->refresh(std::make_unique<mount_point_loaded_callback>(this, "Refreshed folder ", false));
}

void folder_list::settings_changed()
{
    const common_patterns common(*pattern_settings);
    for (const folder& each : folders)
        each.cat->set_filter(also_excluding(common.excluded_files, each.file_filter),
                             also_excluding(common.excluded_folders, each.folder_filter), common.binary_files);
}

void folder_list::report_change() const
{
    if (on_folders_changed)
        on_folders_changed();
}

std::string folder_list::description() const
{
    std::string text;
    for (const folder& each : folders)
        text += (text.empty() ? "" : ", ") + each.source->title();
    return text;
}

void folder_list::scan_all_ignore_binary(std::vector<const catalogue::file*>* files) const
{
    for (const folder& each : folders)
        each.cat->scan_ignore_binary(files);
}

void folder_list::scan_all_ignore_binary(std::vector<std::pair<const catalogue::file*, const_substring>>* files) const
{
    size_t most = files->size();
    for (const folder& each : folders)
        most += size_t(each.cat->get_total_num_files());
    files->reserve(most);

    for (const folder& each : folders)
        each.cat->root()->for_each_file([&](const catalogue::file* file) {
            if (!(file->flags & catalogue::file::binary))
                files->emplace_back(file, each.display_name);
        });
}

table_data_source* folder_list::get_data_source() const
{
    return data_source.get();
}

int folder_list::row_for_folder(int index) const
{
    return data_source->calc_source_row_offset(folders[size_t(index)].source.get());
}

int folder_list::row_for_file(const_substring path) const
{
    for (int index = 0; index < size(); index++)
    {
        const catalogue& cat = *folders[size_t(index)].cat;
        if (const catalogue::file* file = cat.find_file(path))
            return row_for_folder(index) + cat.index_from_file(file);
    }
    return -1;
}

bool folder_list::lookup_by_index(int row, catalogue::file** file, catalogue::dir** dir) const
{
    int index = 0, local = 0;
    return row >= 0 && data_source->lookup_source_index(row, &index, &local) &&
           folders[size_t(index)].cat->lookup_by_index(local, file, dir);
}

void folder_list::write_to_value(value* out, const_substring base) const
{
    value_array entries;
    entries.reserve(folders.size());
    for (const folder& each : folders)
    {
        value_map entry = each.entry;
        if (each.entry_base != base)
            entry["path"] = path_from(base, each.path());
        entries.emplace_back(std::move(entry));
    }
    *out = std::move(entries);
}

void folder_list::read_from_value(const value& in, const_substring base)
{
    if (const value_array * paths; get_child(in, "mount_points", &paths))
    {
        for (const value& path : *paths)
            if (path.is_string() && !path.as_string().empty())
                add_directory(path.as_string(), true, {}, {}, "");
    }
    else if (in.is_array())
    {
        for (const value& entry : in.as_vector())
            read_entry(entry, base);
    }
}

void folder_list::read_entry(const value& entry, const_substring base)
{
    if (std::string path; get_child(entry, "path", &path) && !path.empty())
        add_entry(resolve_path(path, base), true, entry.as_map(), base);
}
