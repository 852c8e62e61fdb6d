#pragma once

#include <functional>
#include <memory>

class px_input_client;
struct awaited_work;

// Work in a text that goes on between the events, and that the next keys build upon, such as a search for the place
// where they are to type. While one lives, the keys for that text wait, with the clicks behind them, and Escape calls
// `stop`, which is to delete it. Without its outcome the keys would mean something else, so they end with it.
class px_awaited_work
{
public:
    // The text is borrowed, and may go first. Null where nobody types.
    px_awaited_work(px_input_client* text, std::function<void()> stop);
    px_awaited_work(const px_awaited_work&) = delete;
    px_awaited_work& operator=(const px_awaited_work&) = delete;
    ~px_awaited_work();

    // When the work has come to its end: on a later turn of the loop the keys follow.
    void release_keys();

private:
    const std::unique_ptr<awaited_work> work;
};

// Whether one lives for the text.
bool px_is_work_awaited(const px_input_client* text);
