#pragma once

#include <cstdint>
#include <functional>
#include <string>

// Hears the events of one folder through the program's one inotify instance. Several may follow the same folder.
class watch_dir_t
{
public:
    // Given inotify's mask and the name of the entry, which is empty for the folder itself. An overflow of the queue
    // goes to every listener. A listener may call follow and stop, but must not destroy a watch_dir_t.
    using listener = std::function<void(uint32_t mask, const char* name)>;

    explicit watch_dir_t(listener on_event) : on_event(std::move(on_event)) {}
    watch_dir_t(const watch_dir_t&) = delete;
    watch_dir_t& operator=(const watch_dir_t&) = delete;
    ~watch_dir_t() { stop(); }

    // Watches the folder that the path leads to now, if any, but none in /proc. True when that is not what was watched
    // before.
    bool follow(const std::string& path);
    void stop();
    bool is_watching() const { return descriptor >= 0; }

private:
    class instance;

    listener on_event;
    int descriptor = -1;
};
