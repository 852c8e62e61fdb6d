#pragma once

#include "px/timer.h"
#include "ui/settings/file_change_listener.h"

// Runs a function on the next turn of the main loop after files whose name matches a wildcard were created, modified
// or deleted anywhere in a catalogue. Changes that pile up before that turn lead to one call.
class file_watcher : file_change_listener
{
public:
    file_watcher(catalogue* watched, const char* wildcard, std::function<void()> callback);
    file_watcher(const file_watcher&) = delete;
    file_watcher& operator=(const file_watcher&) = delete;
    // A call that is still to come is dropped.
    ~file_watcher() override;

private:
    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override { on_file_modified(f); }
    void on_file_deleted(const catalogue::file* f) override { on_file_modified(f); }
    void end_changes() override;

    SP<catalogue> owner;
    std::string wildcard;
    std::function<void()> callback;
    px_timer posted;
    bool matched = false; // in the current batch
};
