#include "ui/settings/catalogue_merge.h"

#include "base/guarded.h"
#include "base/hash.h"
#include "base/log.h"
#include "px/directory_watch.h"
#include "ui/settings/file_change_listener.h"

namespace
{

constexpr catalogue::dir_identity no_identity{ 0, 0 };

catalogue::dir_identity identity_of(const file_info& entry)
{
    return { entry.inode, uint64_t(entry.device) };
}

uint32_t hash_entries(const std::vector<file_info>& entries, uint32_t chain)
{
    for (const file_info& entry : entries)
    {
        const uint64_t record[] = { uint64_t(entry.size), uint64_t(entry.mtime), entry.inode, uint64_t(entry.device),
                                    entry.flags };
        chain = murmurhash2(entry.name.data(), int(entry.name.size()), chain);
        chain = murmurhash2(record, sizeof record, chain);
    }
    return chain;
}

std::vector<std::string> link_names(const std::vector<file_info>& dirs, const std::vector<file_info>& files)
{
    std::vector<std::string> names;
    for (const std::vector<file_info>* entries : { &dirs, &files })
        for (const file_info& entry : *entries)
            if (entry.is_link)
                names.push_back(entry.name.str());
    return names;
}

} // namespace

catalogue::dir_identity calculate_content_fingerprint(const std::vector<file_info>& dirs,
                                                      const std::vector<file_info>& files)
{
    if (dirs.empty() && files.empty())
        return no_identity;
    const auto chain = [&](uint32_t seed) { return uint64_t(hash_entries(dirs, hash_entries(files, seed))); };
    return { chain(7) << 32 | chain(31), chain(0x10EFABD7) << 32 | chain(0xF0E17A0C) };
}

std::vector<std::string> catalogue_merge::merge_dir(catalogue& owner, const folder_listing& listing)
{
    dir* folder = owner.find_exact_dir(listing.path);
    if (!folder)
        return {};

    catalogue_merge merge(owner, *folder);
    if (folder->admitted)
        merge.keep_identity_current(listing);
    else if (!listing.new_directory)
        return {};
    else if (!merge.admit(listing))
    {
        // It may have taken the place of a folder with contents.
        if (folder->rows_below() != 0)
            merge.run_batch({}, {});
        return {};
    }
    merge.run_batch(listing.dirs, listing.files);
    return std::move(merge.new_dirs);
}

bool catalogue_merge::admit(const folder_listing& listing)
{
    release_identity(folder);
    folder.uses_fingerprint |= folder.identity.first == 0;
    if (folder.uses_fingerprint)
        folder.identity = calculate_content_fingerprint(listing.dirs, listing.files);

    if (folder.identity != no_identity)
    {
        const auto [entry, is_first] = owner.dirs_by_identity.emplace(folder.identity, &folder);
        if (!is_first)
        {
            log_helper() << "scan: " << folder.path << " has been seen before, skipping"
                         << (folder.uses_fingerprint ? " (using content fingerprint)" : " (using inode)")
                         << " previous path: " << entry->second->path
                         << (folder.uses_fingerprint ? " fingerprint: " : " inode: ") << folder.identity.first;
            owner.dirs_seen_before.insert(&folder);
            return false;
        }
    }
    folder.admitted = true;
    return true;
}

// A fingerprint changes with the contents, and the root's inode is in no parent's listing.
void catalogue_merge::keep_identity_current(const folder_listing& listing)
{
    if (folder.parent && !folder.uses_fingerprint)
        return;

    release_identity(folder);
    file_info root;
    if (folder.uses_fingerprint)
        folder.identity = calculate_content_fingerprint(listing.dirs, listing.files);
    else
        folder.identity = stat_file(folder.path.data(), &root) ? identity_of(root) : no_identity;
    if (folder.identity != no_identity)
        owner.dirs_by_identity[folder.identity] = &folder;
}

void catalogue_merge::release_identity(dir& d)
{
    const auto entry = owner.dirs_by_identity.find(d.identity);
    if (entry != owner.dirs_by_identity.end() && entry->second == &d)
        owner.dirs_by_identity.erase(entry);
    else
        owner.dirs_seen_before.erase(&d);
}

// An exception must not end the merge half-way: no rescan would ever start again.
template <class Event, class... Args>
void catalogue_merge::tell(Event event, Args... args) const
{
    listeners.for_each([&](file_change_listener* listener) { guarded([&] { (listener->*event)(args...); }); });
}

// Listeners look at the tree during their events, so every step leaves it complete: sorted, and with right totals.
void catalogue_merge::run_batch(const std::vector<file_info>& dirs, const std::vector<file_info>& files)
{
    px_watch_advise_links(owner.watch, folder.path.data(), link_names(dirs, files));
    tell(&file_change_listener::begin_changes);
    merge_subdirs(dirs);
    merge_files(files);
    tell(&file_change_listener::end_changes);
}

void catalogue_merge::merge_subdirs(const std::vector<file_info>& entries)
{
    const auto& subdirs = folder.subdirs;
    for (size_t i = 0; i < subdirs.size() || i < entries.size();)
    {
        const bool both = i < subdirs.size() && i < entries.size();
        if (both && subdirs[i]->name() == entries[i].name)
            update_subdir(*subdirs[i], entries[i]);
        else if (both ? owner.order(subdirs[i]->name(), entries[i].name) : i < subdirs.size())
        {
            remove_subdir(i);
            continue;
        }
        else
            insert_subdir(i, entries[i]);
        ++i;
    }
}

void catalogue_merge::insert_subdir(size_t i, const file_info& entry)
{
    const std::string& path = new_dirs.emplace_back(folder.path.str() + '/' + entry.name.str());
    dir* subdir = folder.subdirs.insert(folder.subdirs.begin() + i, std::make_unique<dir>(&folder, path))->get();
    subdir->identity = identity_of(entry);
    owner.dirs_by_path.emplace(subdir->path, subdir);
    add_to_totals(1, 0);
    tell(&file_change_listener::on_dir_created, subdir);
}

// Another folder may have taken the name, as when a package is upgraded. It needs a listing and a watch of its own.
void catalogue_merge::update_subdir(dir& subdir, const file_info& entry)
{
    if (subdir.uses_fingerprint || subdir.identity == identity_of(entry))
        return;
    release_identity(subdir);
    subdir.identity = identity_of(entry);
    subdir.admitted = false;
    new_dirs.push_back(subdir.path.str());
}

void catalogue_merge::remove_subdir(size_t i)
{
    dir& subdir = *folder.subdirs[i];
    tell(&file_change_listener::on_dir_deleted, &subdir);
    add_to_totals(-int(subdir.num_dirs) - 1, -int(subdir.num_files));
    unregister(subdir);
    folder.subdirs.erase(folder.subdirs.begin() + i);
}

void catalogue_merge::unregister(dir& d)
{
    release_identity(d);
    owner.dirs_by_path.erase(d.path);
    px_watch_forget_subdir(owner.watch, d.path.data());
    for (const auto& subdir : d.subdirs)
        unregister(*subdir);
}

void catalogue_merge::merge_files(const std::vector<file_info>& entries)
{
    const auto& files = folder.files;
    for (size_t i = 0; i < files.size() || i < entries.size();)
    {
        const bool both = i < files.size() && i < entries.size();
        if (both && is_same_file(i, entries))
            update_file(*files[i], entries[i]);
        else if (both ? owner.order(files[i]->name, entries[i].name) : i < files.size())
        {
            remove_file(i);
            continue;
        }
        else
            insert_file(i, entries[i]);
        ++i;
    }
}

// A name in another case is that of the same file, renamed, unless a further spelling follows on either side.
bool catalogue_merge::is_same_file(size_t i, const std::vector<file_info>& entries) const
{
    const const_substring name = folder.files[i]->name;
    if (name == entries[i].name)
        return true;
    const auto is_alike = [&](const_substring other) { return owner.order.compare(name, other) == 0; };
    return is_alike(entries[i].name) && !(i + 1 < entries.size() && is_alike(entries[i + 1].name)) &&
           !(i + 1 < folder.files.size() && is_alike(folder.files[i + 1]->name));
}

void catalogue_merge::insert_file(size_t i, const file_info& entry)
{
    const const_substring name = dupstr(entry.name, &folder.arena);
    file* f = folder.arena.make<file>(file{ name, &folder, entry.flags, entry.size, entry.mtime });
    folder.files.insert(folder.files.begin() + i, f);
    add_to_totals(0, 1);
    tell(&file_change_listener::on_file_created, f);
}

void catalogue_merge::update_file(file& f, const file_info& entry)
{
    const bool renamed = f.name != entry.name;
    if (!renamed && f.flags == entry.flags && f.size == entry.size && f.mtime == entry.mtime)
        return;
    f = { renamed ? dupstr(entry.name, &folder.arena) : f.name, &folder, entry.flags, entry.size, entry.mtime };
    tell(&file_change_listener::on_file_modified, &f);
}

void catalogue_merge::remove_file(size_t i)
{
    tell(&file_change_listener::on_file_deleted, folder.files[i]);
    folder.files.erase(folder.files.begin() + i);
    add_to_totals(0, -1);
}

void catalogue_merge::add_to_totals(int dirs, int files)
{
    for (dir* d = &folder; d; d = d->parent)
    {
        d->num_dirs += uint32_t(dirs);
        d->num_files += uint32_t(files);
    }
}
