#include "ui/settings/catalogue_rescan.h"

#include "base/guarded.h"
#include "px/directory_watch.h"
#include "px/file_system.h"

class catalogue_rescan_operation::scan_callback : public scan_single_dir_callback
{
public:
    scan_callback(catalogue_rescan_operation* operation, const_substring path, bool new_directory)
        : operation(operation), listing(new folder_listing{ path.str(), new_directory })
    {}

    void async_scan_single_dir(const_substring, const std::vector<file_info>& entries) override
    {
        operation->filter_and_sort(entries, listing.get());
    }
    void main_scan_single_dir(const_substring, const std::vector<file_info>&) override
    {
        operation->listing_arrived(std::move(listing));
    }

private:
    SP<catalogue_rescan_operation> operation;
    std::unique_ptr<folder_listing> listing;
};

void catalogue_rescan_operation::add_directory(const_substring path)
{
    if (directory_set.insert(path.str()).second)
        directories.push_back(path.str());
}

void catalogue_rescan_operation::start(catalogue* scanned)
{
    owner = scanned;
    filters = owner->filters;
    order = owner->order;
    for (const std::string& path : trees)
        if (const catalogue::dir* top = owner->find_exact_dir(path))
            add_subdirs(*top);
    for (const std::string& path : directories)
        request_listing(path, false);
}

void catalogue_rescan_operation::add_subdirs(const catalogue::dir& d)
{
    for (const auto& subdir : d.subdirs)
    {
        add_directory(subdir->path);
        add_subdirs(*subdir);
    }
}

void catalogue_rescan_operation::request_listing(const_substring path, bool new_directory)
{
    // Watched before it is listed, so that no change falls between the two, however long the listing waits.
    if (new_directory && owner->find_exact_dir(path))
        px_watch_advise_subdir(owner->watch, path.str().c_str());
    ++(new_directory ? pending_new : pending);
    owner->fs->scan_single_dir(path, std::make_unique<scan_callback>(this, path, new_directory), owner->scan_priority);
}

void catalogue_rescan_operation::filter_and_sort(const std::vector<file_info>& entries, folder_listing* listing) const
{
    for (file_info entry : entries)
    {
        const bool is_dir = entry.is_directory();
        if (!wildcard_imatch(is_dir ? filters.folder_filter : filters.file_filter, entry.name, listing->path))
            continue;
        if (!is_dir && wildcard_imatch(filters.binary_patterns, entry.name, listing->path))
            entry.flags |= catalogue::file::binary;
        entry.name = dupstr(entry.name, &listing->names);
        (is_dir ? listing->dirs : listing->files).push_back(entry);
    }
    for (std::vector<file_info>* list : { &listing->dirs, &listing->files })
    {
        std::ranges::sort(*list, order, &file_info::name);
        // A folder that changes while it is read may give a name twice.
        list->erase(std::ranges::unique(*list, {}, &file_info::name).begin(), list->end());
    }
}

// A listener may open a dialog, during which further listings arrive. They wait until its batch has ended.
void catalogue_rescan_operation::listing_arrived(std::unique_ptr<folder_listing> listing)
{
    arrived.push_back(std::move(listing));
    if (arrived.size() > 1)
        return;

    for (; !arrived.empty(); arrived.pop_front())
    {
        const folder_listing& next = *arrived.front();
        for (std::string& path : catalogue_merge::merge_dir(*owner, next))
        {
            if (next.new_directory)
                request_listing(path, true);
            else
                new_dirs.push_back(std::move(path));
        }
        merge_finished(next.new_directory);
    }
}

void catalogue_rescan_operation::merge_finished(bool new_directory)
{
    if (--(new_directory ? pending_new : pending) != 0)
        return;
    list_new_dirs();
    if (pending_new == 0)
        finished();
}

void catalogue_rescan_operation::list_new_dirs()
{
    for (const std::string& path : std::exchange(new_dirs, {}))
        request_listing(path, true);
    // A folder that was skipped gets its turn when its first place is gone.
    for (const catalogue::dir* d : owner->dirs_seen_before)
        if (!owner->dirs_by_identity.contains(d->identity))
            request_listing(d->path, true);
}

void catalogue_rescan_operation::finished()
{
    if (const auto callback = std::move(on_loaded))
        guarded([&] { callback->catalogue_loaded(owner.get()); });
    owner->rescan_finished();
    owner.reset();
}
