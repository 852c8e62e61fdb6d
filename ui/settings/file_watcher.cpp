#include "ui/settings/file_watcher.h"

#include "px/main_queue.h"

file_watcher::file_watcher(catalogue* watched, const char* wildcard, std::function<void()> callback)
    : owner(watched), wildcard(wildcard), callback(std::move(callback))
{
    proxy_->watcher = this;
    owner->add_change_listener(this);
}

file_watcher::~file_watcher()
{
    owner->remove_change_listener(this);
    proxy_->watcher = nullptr;
}

void file_watcher::on_file_modified(const catalogue::file* f)
{
    matched = matched || wildcard_imatch(wildcard, f->name);
}

void file_watcher::end_changes()
{
    if (std::exchange(matched, false) && !std::exchange(posted, true))
        px_set_timeout([target = proxy_] { run_callback(*target); }, 0);
}

void file_watcher::run_callback(const proxy& target)
{
    if (!target.watcher)
        return;
    target.watcher->posted = false;
    // A copy, since the function may destroy the watcher.
    if (const auto callback = target.watcher->callback)
        callback();
}
