#include "px/file_watch.h"

#include "base/path.h"
#include "px/gtk/inotify.h"
#include "px/main_queue.h"

#include <filesystem>

namespace
{
constexpr int latency_ms = 100;
}

struct px_file_watch::watched : std::enable_shared_from_this<watched>
{
    watched(const std::string& path, std::function<void()> on_change)
        : name(leaf_name(path).str()), home(branch_path(path).str() + '/'), on_change(std::move(on_change))
    {
        follow_home();
    }

    void follow_home()
    {
        folder.follow(home);
        is_there = folder.is_watching();
        // The nearest one above tells of its return.
        for (std::filesystem::path above = home; !folder.is_watching() && above.has_relative_path();)
            folder.follow(above = above.parent_path());
    }

    void on_event(const char* changed)
    {
        // The folder itself has no name. Another may take its place in the meantime.
        if (!*changed)
            folder.stop();
        else if (is_there && name != changed)
            return;
        if (std::exchange(is_waiting, true))
            return;
        const auto tell = [file = weak_from_this()] {
            if (const auto alive = file.lock())
            {
                alive->is_waiting = false;
                if (!alive->is_there || !alive->folder.is_watching())
                    alive->follow_home();
                alive->on_change();
            }
        };
        px_set_timeout(tell, latency_ms);
    }

    const std::string name, home;
    const std::function<void()> on_change;
    bool is_there = false, is_waiting = false;
    watch_dir_t folder{ [this](uint32_t, const char* changed) { on_event(changed); } };
};

px_file_watch::px_file_watch(const std::string& path, std::function<void()> on_change)
    : file(std::make_shared<watched>(path, std::move(on_change)))
{}

px_file_watch::~px_file_watch() = default;
