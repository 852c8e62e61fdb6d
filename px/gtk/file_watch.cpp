#include "px/file_watch.h"

#include "base/file.h"
#include "base/guarded.h"
#include "px/gtk/inotify.h"
#include "px/main_queue.h"

#include <sys/inotify.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <unordered_map>

namespace fs = std::filesystem;

namespace
{
constexpr int latency_ms = 100;
}

// All that is watched in one folder. The folder is itself watched in the one above it, and so is the one that a link in
// its place leads to: inotify follows a folder that is moved, and the path may then lead to another.
class px_file_watch::folder
{
public:
    static std::shared_ptr<folder> at(const std::string& path)
    {
        std::weak_ptr<folder>& known = all()[path];
        std::shared_ptr<folder> found = known.lock();
        if (!found)
            known = found = std::make_shared<folder>(path);
        return found;
    }

    explicit folder(const std::string& path) : path(path)
    {
        if (fs::path(path).has_relative_path())
            place = std::make_unique<px_file_watch>(path, [this] { follow(); });
        follow();
    }
    ~folder() { all().erase(path); }

    void add(const px_file_watch* file) { files.emplace(name_of(file), file); }
    void remove(const px_file_watch* file)
    {
        const auto [first, last] = files.equal_range(name_of(file));
        files.erase(std::find_if(first, last, [file](const auto& entry) { return entry.second == file; }));
    }

private:
    static std::unordered_map<std::string, std::weak_ptr<folder>>& all()
    {
        static auto* const by_path = new std::unordered_map<std::string, std::weak_ptr<folder>>;
        return *by_path;
    }

    static std::string name_of(const px_file_watch* file) { return fs::path(file->path()).filename(); }

    // Tells also when the path leads where it led before: a file may have been looked at in between.
    void follow()
    {
        const std::string reached = follow_links(path.c_str());
        if (reached.empty() || reached == path)
            target.reset();
        else if (!target || target->path() != reached)
            target = std::make_unique<px_file_watch>(reached, [this] { follow(); });
        watch.follow(path);
        tell_all();
    }

    void on_event(uint32_t mask, const char* name)
    {
        if (mask & IN_Q_OVERFLOW)
            return tell_all();
        if (!*name && place)
            return tell_soon(place->on_change);
        const auto [first, last] = files.equal_range(name);
        for (auto it = first; it != last; ++it)
            tell_soon(it->second->on_change);
    }

    void tell_all()
    {
        for (const auto& [name, file] : files)
            tell_soon(file->on_change);
    }

    const std::string path;
    std::unordered_multimap<std::string, const px_file_watch*> files; // by name
    watch_dir_t watch{ [this](uint32_t mask, const char* name) { on_event(mask, name); } };
    std::unique_ptr<px_file_watch> place;  // none for the root
    std::unique_ptr<px_file_watch> target; // of a link
};

px_file_watch::px_file_watch(const std::string& path, std::function<void()> on_change)
    : path_(path), on_change(std::make_shared<const listener>(std::move(on_change))),
      home(folder::at(fs::path(path).parent_path()))
{
    home->add(this);
}

px_file_watch::~px_file_watch()
{
    home->remove(this);
}

void px_file_watch::tell_soon(const std::shared_ptr<const listener>& changed)
{
    static std::set<std::weak_ptr<const listener>, std::owner_less<>> waiting;
    const auto tell = [] {
        for (const std::weak_ptr<const listener>& told : std::exchange(waiting, {}))
            if (const auto alive = told.lock())
                guarded(*alive);
    };
    if (waiting.empty())
        px_set_timeout(tell, latency_ms);
    waiting.insert(changed);
}
