#pragma once

#include <functional>

// Brings the engine's work from other threads back to the main thread.
struct AsyncWorkQueue
{
    // The callback runs on a later turn of the main loop, after what is due already. Any thread may push.
    static void pushCallback(std::function<void()> callback);
};
