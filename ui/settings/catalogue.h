#pragma once

#include "base/callback_list.h"
#include "base/memory_arena.h"
#include "base/ref_counted.h"
#include "base/string_buffer.h"
#include "base/wildcard.h"

#include <deque>
#include <map>
#include <memory>
#include <unordered_set>
#include <vector>

class catalogue;
class catalogue_rescan_operation;
class file_change_listener;
class px_file_system;
struct px_watch_t;

// Hears once, on the main thread, that a scan has been merged into the tree.
class catalogue_loaded_callback
{
public:
    virtual ~catalogue_loaded_callback() = default;
    virtual void catalogue_loaded(catalogue* loaded) = 0;
};

// Orders the entries of a folder: negative, zero or positive. Between names that it calls equal the bytes decide.
using file_compare_func = int (*)(const_substring, const_substring);
int default_file_compare(const_substring a, const_substring b);

// A sorted, filtered mirror of everything below one folder, which follows the disk and tells listeners what changed.
// It belongs to the main thread, and no lookup touches the disk. A running rescan keeps it alive.
class catalogue : public ref_counted
{
public:
    struct dir;

    // Pointers to files and folders are valid until their deletion has been reported.
    struct file
    {
        static constexpr uint32_t binary = 0x80; // among the flags: the name matches a binary pattern

        // Each replaces what the buffer held, and views it. With the root /x/p and the file /x/p/A/c.txt:
        const_substring full_path(string_buffer* out) const;                                         // /x/p/A/c.txt
        const_substring relative_path(string_buffer* out) const;                                     // A/c.txt
        const_substring relative_path_with_root(string_buffer* out) const;                           // p/A/c.txt
        const_substring relative_path_with_prefix(const_substring prefix, string_buffer* out) const; // prefix/A/c.txt

        const_substring name;
        dir* parent = nullptr;
        uint32_t flags = 0; // those of file_info, and binary
        int64_t size = 0;
        int64_t mtime = 0;
    };

    // Inode and device, or a fingerprint of the contents where the file system has no inodes.
    using dir_identity = std::pair<uint64_t, uint64_t>;

    struct dir
    {
        dir(dir* parent, const_substring path);

        const_substring name() const;
        uint32_t rows_below() const { return num_dirs + num_files; }

        // Visits the folder's own files, then those of each subfolder in the same way.
        template <class Visitor>
        void for_each_file(const Visitor& visit) const
        {
            for (const file* f : files)
                visit(f);
            for (const auto& subdir : subdirs)
                subdir->for_each_file(visit);
        }

        memory_arena arena;   // holds the path, the file records and their names
        dir* parent;          // null for the root
        const_substring path; // a terminator follows it
        std::vector<std::unique_ptr<dir>> subdirs;
        std::vector<file*> files;
        uint32_t num_dirs = 0; // below this folder, at every depth
        uint32_t num_files = 0;

        dir_identity identity;
        bool uses_fingerprint = false;
        bool admitted = false; // its identity has been found unique, so it has contents
    };

    // Starts watching the root and scanning it. on_loaded, which may be null, is called when the tree is complete.
    catalogue(px_file_system* fs, const_substring root, const include_exclude_filter& file_filter,
              const include_exclude_filter& folder_filter, const std::vector<parsed_pattern>& binary_patterns,
              file_compare_func compare, std::unique_ptr<catalogue_loaded_callback> on_loaded, int scan_priority);
    ~catalogue() override;

    // A listener that is added during a batch of changes hears the next one; one that is removed hears no more.
    void add_change_listener(file_change_listener* listener) { listeners.add(listener, listener); }
    void remove_change_listener(file_change_listener* listener) { listeners.remove(listener); }

    const dir* root() const { return root_.get(); }
    // Replaces what the buffer held by the root's path, "/" and the relative path. A ".." in that would lead out of the
    // root, so it leaves the buffer empty, which no file has for its path. Any thread may call it.
    void full_path(const_substring relative, string_buffer* out) const;

    // By full path, or null. A folder's path may differ in case when there is no exact one; a file's name may not.
    dir* find_dir(const_substring path) const;
    const file* find_file(const_substring path) const;

    // Both append, in the order of dir::for_each_file. The wildcard sees the name only, and ignores case.
    void scan(const_substring wildcard, std::vector<const file*>* out) const;
    void scan_ignore_binary(std::vector<const file*>* out) const;

    int get_total_num_dirs() const { return int(root_->num_dirs) + 1; }
    int get_total_num_files() const { return int(root_->num_files); }

    // The tree as rows of a list: the root is row 0, and a folder is followed by its subfolders, each with all its
    // rows, and then by its files. A lookup sets at most one of the pointers, and answers false for the root.
    bool lookup_by_index(int index, file** found_file, dir** found_dir);
    int index_from_dir(const dir* d) const; // -1 for null
    int index_from_file(const file* f) const;

    // Rescans run one after the other, and those that wait without a callback are joined into one.
    void directory_modified(const_substring path, bool recursive, std::unique_ptr<catalogue_loaded_callback> on_loaded);
    void refresh(std::unique_ptr<catalogue_loaded_callback> on_loaded);
    // Replaces the filters, and rescans everything if they differ.
    void set_filter(const include_exclude_filter& file_filter, const include_exclude_filter& folder_filter,
                    const std::vector<parsed_pattern>& binary_patterns);
    bool is_scanning() const { return rescan_running; }
    // Whether the first scan has ended.
    bool is_loaded() const { return loaded; }

    // Asserts that siblings are sorted, that the totals add up, and that the maps hold the folders of the tree.
    void check() const;

private:
    friend class catalogue_merge;
    friend class catalogue_rescan_operation;

    struct entry_filters
    {
        include_exclude_filter file_filter;
        include_exclude_filter folder_filter;
        std::vector<parsed_pattern> binary_patterns;

        bool operator==(const entry_filters&) const = default;
    };

    // The compare function made into an order in which only equal bytes are equivalent.
    struct file_compare_helper
    {
        // As a key, it is equivalent to every name that the compare function calls equal.
        struct any_spelling
        {
            const_substring name;
        };
        using is_transparent = void;

        bool operator()(const_substring a, const_substring b) const;
        bool operator()(const_substring a, any_spelling b) const { return compare(a, b.name) < 0; }
        bool operator()(any_spelling a, const_substring b) const { return compare(a.name, b) < 0; }

        file_compare_func compare;
    };

    static void on_watch_event(const char* path, bool must_scan_subdirs, void* user);
    dir* find_exact_dir(const_substring path) const;
    size_t position_of(const dir& d, const_substring file_name) const;
    void start_next_rescan();
    void rescan_finished();

    px_file_system* fs;
    int scan_priority;
    entry_filters filters;
    file_compare_helper order;

    std::unique_ptr<dir> root_;
    std::map<const_substring, dir*, file_compare_helper> dirs_by_path;
    std::map<dir_identity, dir*> dirs_by_identity; // the admitted folders
    std::unordered_set<dir*> dirs_seen_before;     // left empty because they stand elsewhere in the tree

    px_watch_t* watch = nullptr;
    tagged_list<file_change_listener*> listeners;
    std::deque<SP<catalogue_rescan_operation>> queued_rescans;
    bool rescan_running = false;
    bool loaded = false;
};
