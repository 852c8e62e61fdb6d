#pragma once

#include "ui/settings/catalogue.h"
#include "ui/settings/settings.h"

class folder_catalogue_data_source;
class folder_list_data_source;
class table_data_source;

// The folders that are open in one window, in the order of its side bar. Each is scanned in the background and then
// follows the disk. Only equal bytes are the same path. It is always held by an SP, and a scan keeps it alive.
class folder_list final : public ref_counted
{
public:
    // The patterns of the settings hold for all folders, beside each one's own.
    folder_list(px_file_system* file_system, SP<settings> pattern_settings);
    ~folder_list() override;

    // Runs when folders have been added, removed or reordered, but not for what changes inside them.
    std::function<void()> on_folders_changed;
    // Runs when the rows have followed such a change, or a part of the first scan.
    std::function<void()> on_files_changed;
    // Called with a folder inside one of the list's and its row: the first before the new folder has rows below it, the
    // second while the rows of the lost one are still there.
    std::function<void(const catalogue::dir&dir, int row)> on_dir_found, on_dir_gone;

    // False for a path that is listed already. It need not exist. Unless silent, the status bar shows the scan.
    bool add_directory(const_substring path, bool silent, const include_exclude_filter& file_filter,
                       const include_exclude_filter& folder_filter, const std::string& name);
    void remove_directory(const_substring path);
    // Scans them all again.
    void refresh();

    int size() const { return int(folders.size()); }
    const_substring get_mount_point(int index) const { return folders[size_t(index)].path(); }
    // The first folder; empty without one.
    const_substring get_primary_directory() const { return folders.empty() ? const_substring() : get_mount_point(0); }
    // The folders' names, as in "app, Library".
    std::string description() const;

    // Both append the files that are not binary. The pointers last until the main loop runs again.
    void scan_all_ignore_binary(std::vector<const catalogue::file*>* files) const;
    // The second adds to each file the name that was given to its folder, which may be empty.
    void scan_all_ignore_binary(std::vector<std::pair<const catalogue::file*, const_substring>>* files) const;

    // The folders as the rows of one tree.

    table_data_source* get_data_source() const;
    int row_for_folder(int index) const;
    // The file's row in the first folder that holds it; -1 when none does.
    int row_for_file(const_substring path) const;
    // Sets one of the two, and is true below a folder's top row. A row that does not exist leaves both as they are.
    bool lookup_by_index(int row, catalogue::file** file, catalogue::dir** dir) const;

    // The "folders" of project files and sessions. An entry that was read with the same base is written as it was; in
    // any other, a path below the base is relative to it. The base may be empty.

    void write_to_value(value* out, const_substring base) const;
    // Adds to the folders at hand.
    void read_from_value(const value& in, const_substring base);

private:
    friend class folder_catalogue_data_source;
    friend class folder_list_data_source;

    struct folder
    {
        const_substring path() const { return cat->root()->path; }

        std::string display_name;
        SP<catalogue> cat;
        std::unique_ptr<folder_catalogue_data_source> source;
        // The folder's own patterns, without those of the settings.
        include_exclude_filter file_filter;
        include_exclude_filter folder_filter;
        value_map entry;
        std::string entry_base;
    };

    void read_entry(const value& entry, const_substring base);
    bool add_entry(const_substring path, bool silent, value_map entry, const_substring base);
    void settings_changed();
    void report_change() const;

    px_file_system* const file_system;
    const SP<settings> pattern_settings;
    const std::unique_ptr<folder_list_data_source> data_source; // has the folders' sources, in their order
    std::vector<folder> folders;
};
