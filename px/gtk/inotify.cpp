#include "px/gtk/inotify.h"

#include "base/file.h"
#include "base/log.h"
#include "px/gtk/fd_watch.h"

#include <sys/inotify.h>
#include <sys/stat.h>

#include <optional>
#include <unordered_map>
#include <vector>

namespace
{

// It makes its folders anew as somebody lists them, and that would be heard as a change.
bool is_in_proc(const std::string& path)
{
    static const dev_t proc = [] {
        struct stat status = {};
        return stat("/proc/self", &status) == 0 ? status.st_dev : 0;
    }();
    struct stat status;
    return stat(path.c_str(), &status) == 0 && status.st_dev == proc;
}

} // namespace

class watch_dir_t::instance
{
public:
    static instance& get()
    {
        static auto* const only = new instance;
        return *only;
    }

    // The same folder always gives the same descriptor. -1 when it cannot be watched.
    int open(const std::string& path)
    {
        constexpr uint32_t mask = IN_CLOSE_WRITE | IN_MOVED_FROM | IN_MOVED_TO | IN_DELETE | IN_ATTRIB | IN_CREATE |
                                  IN_MOVE_SELF | IN_ONLYDIR | IN_EXCL_UNLINK;
        const int descriptor = inotify_add_watch(fd.get(), path.c_str(), mask);
        if (descriptor < 0 && errno == ENOSPC && !std::exchange(exhaustion_logged, true))
            log_helper() << "Unable to watch " << path << " and further folders: the system has no watches left";
        return descriptor;
    }

    void add(watch_dir_t* folder) { followers[folder->descriptor].push_back(folder); }

    void remove(watch_dir_t* folder)
    {
        const auto entry = followers.find(folder->descriptor);
        std::erase(entry->second, folder);
        if (!entry->second.empty())
            return;
        inotify_rm_watch(fd.get(), folder->descriptor);
        followers.erase(entry);
    }

private:
    instance()
    {
        if (fd)
            reader.emplace(fd.get(), G_IO_IN, [this] { read_events(); });
        else
            log_helper() << "Unable to watch folders: " << system_error_text(errno);
    }

    // One buffer a turn, so that a flood of events leaves the loop time for other things.
    void read_events()
    {
        alignas(inotify_event) char buffer[16 * 1024];
        const ssize_t size = read(fd.get(), buffer, sizeof buffer);
        for (ssize_t offset = 0; offset < size;)
        {
            const auto* event = reinterpret_cast<const inotify_event*>(buffer + offset);
            for (watch_dir_t* folder : hearers_of(*event))
                folder->on_event(event->mask, event->len != 0 ? event->name : "");
            offset += ssize_t(sizeof(inotify_event) + event->len);
        }
    }

    // A copy, since listeners change who follows what.
    std::vector<watch_dir_t*> hearers_of(const inotify_event& event) const
    {
        std::vector<watch_dir_t*> hearers;
        if (event.mask & IN_Q_OVERFLOW)
        {
            for (const auto& [descriptor, folders] : followers)
                hearers.insert(hearers.end(), folders.begin(), folders.end());
        }
        else if (const auto entry = followers.find(event.wd); entry != followers.end())
            hearers = entry->second;
        return hearers;
    }

    std::unordered_map<int, std::vector<watch_dir_t*>> followers; // by descriptor
    bool exhaustion_logged = false;
    unique_fd fd{ inotify_init1(IN_NONBLOCK | IN_CLOEXEC) };
    std::optional<fd_watch> reader;
};

bool watch_dir_t::follow(const std::string& path)
{
    const int found = is_in_proc(path) ? -1 : instance::get().open(path);
    if (found == descriptor)
        return false;

    stop();
    descriptor = found;
    if (is_watching())
        instance::get().add(this);
    return true;
}

void watch_dir_t::stop()
{
    if (is_watching())
        instance::get().remove(this);
    descriptor = -1;
}
