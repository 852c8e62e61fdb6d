#pragma once

#include "base/callback_list.h"

#include <deque>

// Callbacks that run once. One that is removed during the run is skipped; one that is added waits for the next run.
class OneShotCallbacks
{
public:
    void add(const void* tag, std::function<void()> callback, bool first);
    void remove(const void* tag);
    void call();

private:
    using Entries = std::deque<std::pair<const void*, std::function<void()>>>;

    Entries waiting;
    Entries running;
};

// Those who listen to a buffer, each under the tag of its owner.
struct BufferCallbacks
{
    void remove(const void* tag);

    OneShotCallbacks fileLoaded;
    callback_list<> preSave;
    callback_list<> postSave;
    callback_list<> modified;
    callback_list<> selectionModified;
};
