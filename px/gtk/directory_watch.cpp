#include "px/directory_watch.h"

#include "base/file.h"
#include "base/path.h"
#include "base/ref_counted.h"
#include "px/gtk/inotify.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

#include <glib.h>
#include <sys/inotify.h>
#include <sys/stat.h>

#include <algorithm>
#include <climits>
#include <map>
#include <set>

namespace
{
constexpr int latency_ms = 100;
constexpr int64_t recent_change_us = 2'000'000;

constexpr uint32_t folder_gone = IN_MOVE_SELF | IN_IGNORED;
constexpr uint32_t entry_replaced = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO;

std::string without_trailing_slash(const_substring path)
{
    return (path.size() > 1 && path.back() == '/' ? path.substr(0, path.size() - 1) : path).str();
}

std::string path_inside(const std::string& folder, const char* name)
{
    return (folder == "/" ? folder : folder + '/') + name;
}

std::string nearest_existing_parent(const std::string& path)
{
    std::string parent = path.substr(0, PATH_MAX); // none is longer, and a stranger's project may name any
    do
        parent = branch_path(parent).str();
    while (parent.size() > 1 && !directory_exists(parent.c_str()));
    return !parent.empty() ? parent : path.starts_with('/') ? "/" : ".";
}

// A file that was just created is empty, and is heard of again when it has been written. A link is not.
bool is_link(const std::string& path)
{
    struct stat status;
    return lstat(path.c_str(), &status) == 0 && (S_ISLNK(status.st_mode) || status.st_nlink > 1);
}
bool has_just_changed(const std::string& path)
{
    return file_write_time(path.c_str()) > g_get_real_time() - recent_change_us;
}

} // namespace

// inotify follows folders, the callers think in paths. So a path stays here when its folder goes, and is watched again
// when another takes its place: a caller that lists the parent a moment later sees nothing new to advise.
struct px_watch_t : ref_counted
{
public:
    px_watch_t(std::string root, px_watch_callback callback, void* user)
        : root(std::move(root)), callback(callback), user(user)
    {}

    void start()
    {
        add(root);
        await_missing_root();
    }

    void add(const std::string& path)
    {
        const auto hear = [this, path](uint32_t mask, const char* name) { on_folder_event(path, mask, name); };
        watch_dir_t& folder = folders.try_emplace(path, hear).first->second;
        if (folder.follow(path) && has_just_changed(path))
            note_change(path);
    }

    void set_links(const std::string& folder, const std::vector<std::string>& names)
    {
        link_map before;
        if (auto known = links.extract(folder))
            before = std::move(known.mapped());
        // Those of /proc lead to whatever file any program writes.
        if (const auto known = folders.find(folder); known == folders.end() || !known->second.is_watching())
            return;
        for (const std::string& name : names)
        {
            const std::string path = path_inside(folder, name.c_str());
            links[folder].insert(before.extract(path));
            link& entry = links[folder].try_emplace(path, this, folder, path).first->second;
            if (entry.follow() && has_just_changed(path))
                note_change(folder);
        }
    }

    void forget(const std::string& path)
    {
        folders.erase(path);
        links.erase(path);
    }

    // What waits for its report then finds nobody to tell.
    void cancel()
    {
        callback = nullptr;
        folders.clear();
        links.clear();
        root_parent.stop();
    }

private:
    // What a link leads to is written and replaced in a folder of its own, which may lie outside the tree.
    class link
    {
    public:
        link(px_watch_t* owner, std::string folder, std::string path)
            : owner(owner), folder(std::move(folder)), path(std::move(path))
        {}

        // True when it leads somewhere else than before.
        bool follow()
        {
            const std::string target = without_trailing_slash(follow_links(path.c_str()));
            const bool renamed = leaf_name(target) != target_name;
            target_name = leaf_name(target).str();
            return target_folder.follow(nearest_existing_parent(target)) || renamed;
        }

    private:
        void on_event(uint32_t mask, const char* name)
        {
            if (name != target_name && !(mask & folder_gone))
                return;
            owner->follow_tree(path);
            if (mask != IN_CREATE)
                owner->note_change(folder);
        }

        px_watch_t* const owner;
        const std::string folder, path;
        std::string target_name;
        watch_dir_t target_folder{ [this](uint32_t mask, const char* name) { on_event(mask, name); } };
    };
    using link_map = std::map<std::string, link>; // by path

    void on_folder_event(const std::string& folder, uint32_t mask, const char* name)
    {
        if (mask & IN_Q_OVERFLOW)
        {
            if (folder == root)
                on_overflow();
            return;
        }
        if (mask & folder_gone)
        {
            follow_tree(folder);
            return;
        }

        const std::string entry = path_inside(folder, name);
        if (mask & entry_replaced)
            follow_tree(entry);
        if (mask == IN_CREATE)
            note_creation(folder, entry);
        else
            note_change(folder);
    }

    void on_overflow()
    {
        follow_tree(root);
        missed_changes = true;
        note_change(root);
    }

    // Watches what the known paths at and below the given one lead to now.
    void follow_tree(const std::string& top)
    {
        const auto first = folders.find(top);
        if (first == folders.end())
            return;

        follow(*first);
        const std::string prefix = path_inside(top, "");
        for (auto it = folders.lower_bound(prefix); it != folders.end() && it->first.starts_with(prefix); ++it)
            follow(*it);
        if (top == root)
            await_missing_root();
    }

    // The end of any folder but the root is a change of its parent, and reported there.
    void follow(std::pair<const std::string, watch_dir_t>& known)
    {
        auto& [path, folder] = known;
        if (folder.follow(path) && (folder.is_watching() || path == root))
            note_change(path);
    }

    void await_missing_root()
    {
        if (folders.at(root).is_watching())
            root_parent.stop();
        // The way to the root may have grown just before the parent was watched.
        else if (root_parent.follow(nearest_existing_parent(root)))
            follow_tree(root);
    }

    void note_change(const std::string& path)
    {
        await_report();
        changed.insert(path);
    }

    // Whether it is a link can wait: most new files have been written by the time of the report. A look takes long on a
    // slow disk, and hundreds of files may be created at once.
    void note_creation(const std::string& folder, const std::string& entry)
    {
        await_report();
        created[folder].push_back(entry);
    }

    void await_report()
    {
        if (changed.empty() && created.empty())
            px_set_timeout([self = SP(this)] { self->report(); }, latency_ms);
    }

    void report()
    {
        for (const auto& [folder, entries] : std::exchange(created, {}))
            if (!changed.contains(folder) && std::ranges::any_of(entries, is_link))
                changed.insert(folder);
        const bool missed = std::exchange(missed_changes, false);
        for (const std::string& path : std::exchange(changed, {}))
            if (callback)
                guarded([&] { callback(path.c_str(), missed && path == root, user); });
    }

    const std::string root;
    px_watch_callback callback;
    void* user;
    std::map<std::string, watch_dir_t> folders;                                      // by path; the root is one of them
    watch_dir_t root_parent{ [this](uint32_t, const char*) { follow_tree(root); } }; // while there is no root
    std::map<std::string, link_map> links;                                           // by folder
    std::set<std::string> changed;                                                   // since the last report
    std::map<std::string, std::vector<std::string>> created;                         // then too, by folder
    bool missed_changes = false;
};

px_watch_t* px_watch_dir(const char* path, px_watch_callback callback, void* user)
{
    auto* watch = new px_watch_t(without_trailing_slash(path), callback, user);
    inc_ref(watch);
    watch->start();
    return watch;
}

void px_watch_advise_subdir(px_watch_t* watch, const char* path)
{
    watch->add(without_trailing_slash(path));
}

void px_watch_advise_links(px_watch_t* watch, const char* path, const std::vector<std::string>& names)
{
    watch->set_links(without_trailing_slash(path), names);
}

void px_watch_forget_subdir(px_watch_t* watch, const char* path)
{
    watch->forget(without_trailing_slash(path));
}

void px_cancel_watch(px_watch_t* watch)
{
    watch->cancel();
    dec_ref(watch);
}
