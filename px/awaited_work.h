#pragma once

#include <functional>
#include <memory>

class px_input_client;
struct awaited_work;

// Work in a text that goes on between the events, and that the next keys build upon, such as a search for the place
// where they are to type. While one lives, the keys for that text wait, with the clicks behind them, and Escape calls
// `stop`, which is to delete it. If it is deleted before release_keys, those keys are dropped, since they build upon
// its outcome.
class px_awaited_work
{
public:
    // The text is borrowed, and may be deleted first. It is null when no keys are to wait.
    px_awaited_work(px_input_client* text, std::function<void()> stop);
    px_awaited_work(const px_awaited_work&) = delete;
    px_awaited_work& operator=(const px_awaited_work&) = delete;
    ~px_awaited_work();

    // Call this when the work is done. The keys are delivered on a later turn of the loop.
    void release_keys();

private:
    const std::unique_ptr<awaited_work> work;
};

// Whether keys for the text wait for such work.
bool px_is_work_awaited(const px_input_client* text);
