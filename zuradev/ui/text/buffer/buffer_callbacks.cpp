#include "zuradev/ui/text/buffer/buffer_callbacks.h"

#include <utility>

void OneShotCallbacks::add(const void* tag, std::function<void()> callback, bool first)
{
    waiting.emplace(first ? waiting.begin() : waiting.end(), tag, std::move(callback));
}

void OneShotCallbacks::remove(const void* tag)
{
    for (Entries* entries : { &waiting, &running })
        std::erase_if(*entries, [tag](const auto& entry) { return entry.first == tag; });
}

void OneShotCallbacks::call()
{
    std::ranges::move(std::exchange(waiting, {}), std::back_inserter(running));
    while (!running.empty())
    {
        std::function<void()> callback = std::move(running.front().second);
        running.pop_front();
        callback();
    }
}

void BufferCallbacks::remove(const void* tag)
{
    fileLoaded.remove(tag);
    for (callback_list<>* list : { &preSave, &postSave, &modified, &selectionModified })
        list->remove(tag);
}
