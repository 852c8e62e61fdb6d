#pragma once

#include "ui/settings/catalogue_merge.h"

#include <unordered_set>

// Lists a set of a catalogue's folders in the background and merges the listings as they arrive.
//
// The first pass takes the folders that were asked for, the second those that are new. A folder that has moved within
// the tree is thus gone from its old place before the new one is admitted. The listings under way keep the operation
// alive, and the operation its catalogue.
class catalogue_rescan_operation : public ref_counted
{
public:
    explicit catalogue_rescan_operation(std::unique_ptr<catalogue_loaded_callback> on_loaded)
        : on_loaded(std::move(on_loaded))
    {}

    bool has_callback() const { return on_loaded != nullptr; }
    // Call these two before start. A folder is listed once, however often it is added.
    void add_directory(const_substring path);
    // Adds the folders that the tree has there when the rescan starts: an earlier rescan may still find more of them.
    void add_folders_below(const_substring path) { trees.insert(path.str()); }
    void start(catalogue* scanned);

private:
    class scan_callback;

    void add_subdirs(const catalogue::dir& d);
    void request_listing(const_substring path, bool new_directory);
    void filter_and_sort(const std::vector<file_info>& entries, folder_listing* listing) const;
    void listing_arrived(std::unique_ptr<folder_listing> listing);
    void merge_finished(bool new_directory);
    void list_new_dirs();
    void finished();

    SP<catalogue> owner; // from the start to the end
    std::unique_ptr<catalogue_loaded_callback> on_loaded;
    // Copies for the I/O callback thread, which do not change after the start.
    catalogue::entry_filters filters;
    catalogue::file_compare_helper order{};

    std::vector<std::string> directories;
    std::unordered_set<std::string> directory_set;
    std::unordered_set<std::string> trees;               // whose subfolders join the directories at the start
    std::vector<std::string> new_dirs;                   // that wait for the second pass
    uint32_t pending = 0;                                // listings of the first pass
    uint32_t pending_new = 0;                            // and of the second
    std::deque<std::unique_ptr<folder_listing>> arrived; // the first one is being merged
};
