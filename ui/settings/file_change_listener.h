#pragma once

#include "ui/settings/catalogue.h"

// Hears, on the main thread, what a rescan changes in a catalogue.
//
// Every listed folder is one batch, even when nothing differs: first the events of its subfolders, then those of its
// files. What is created is in the tree already, and what is deleted is still there. A new folder is reported empty,
// and its contents follow in later batches.
class file_change_listener
{
public:
    virtual ~file_change_listener() = default;

    virtual void begin_changes() {}
    virtual void end_changes() {}

    virtual void on_file_modified(const catalogue::file*) {}
    virtual void on_file_created(const catalogue::file*) {}
    virtual void on_file_deleted(const catalogue::file*) {}

    virtual void on_dir_created(const catalogue::dir*) {}
    virtual void on_dir_deleted(const catalogue::dir* d)
    {
        d->for_each_file([this](const catalogue::file* f) { on_file_deleted(f); });
    }
};
