#pragma once

#include "base/file.h"
#include "ui/settings/catalogue.h"

// The entries of one folder that have passed the filters, each kind in the catalogue's order.
struct folder_listing
{
    std::string path;
    bool new_directory = false; // the folder has yet to be admitted
    std::vector<file_info> dirs;
    std::vector<file_info> files;
    memory_arena names{ 1024 };
};

// Tells folders apart on a file system that has no inodes. (0, 0) for an empty one.
catalogue::dir_identity calculate_content_fingerprint(const std::vector<file_info>& dirs,
                                                      const std::vector<file_info>& files);

// Brings one folder of a catalogue in line with its listing, as one batch for the listeners.
//
// A folder gets contents only once it is admitted, that is, found not to stand in the tree under another path. This is
// what ends a circle of links.
class catalogue_merge
{
public:
    // Answers the paths of the subfolders that must now be listed as new. A listing whose folder has left the tree, or
    // is not admitted, changes nothing.
    static std::vector<std::string> merge_dir(catalogue& owner, const folder_listing& listing);

private:
    using dir = catalogue::dir;
    using file = catalogue::file;

    catalogue_merge(catalogue& owner, dir& folder) : owner(owner), folder(folder) {}

    bool admit(const folder_listing& listing);
    void keep_identity_current(const folder_listing& listing);
    void release_identity(dir& d);

    void run_batch(const std::vector<file_info>& dirs, const std::vector<file_info>& files);
    void merge_subdirs(const std::vector<file_info>& entries);
    void insert_subdir(size_t i, const file_info& entry);
    void update_subdir(dir& subdir, const file_info& entry);
    void remove_subdir(size_t i);
    void unregister(dir& d);

    void merge_files(const std::vector<file_info>& entries);
    bool is_same_file(size_t i, const std::vector<file_info>& entries) const;
    void insert_file(size_t i, const file_info& entry);
    void update_file(file& f, const file_info& entry);
    void remove_file(size_t i);

    void add_to_totals(int dirs, int files);
    template <class Event, class... Args>
    void tell(Event event, Args... args) const;

    catalogue& owner;
    dir& folder;
    const tagged_list<file_change_listener*>::snapshot listeners = owner.listeners.take_snapshot();
    std::vector<std::string> new_dirs;
};
