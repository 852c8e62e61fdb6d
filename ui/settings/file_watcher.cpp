#include "ui/settings/file_watcher.h"

file_watcher::file_watcher(catalogue* watched, const char* wildcard, std::function<void()> callback)
    : owner(watched), wildcard(wildcard), callback(std::move(callback))
{
    owner->add_change_listener(this);
}

file_watcher::~file_watcher()
{
    owner->remove_change_listener(this);
}

void file_watcher::on_file_modified(const catalogue::file* f)
{
    matched = matched || wildcard_imatch(wildcard, f->name);
}

void file_watcher::end_changes()
{
    if (std::exchange(matched, false) && !posted.is_running())
        posted.start(callback, 0);
}
