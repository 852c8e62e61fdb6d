// Mutual exclusion and waiting.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

// Not recursive: a thread never locks one that it holds.
class mutex
{
public:
    void lock() { native.lock(); }
    void unlock() { native.unlock(); }

private:
    friend class lock_guard;

    std::mutex native;
};

// Holds a mutex until the end of the scope.
class lock_guard
{
public:
    [[nodiscard]] explicit lock_guard(mutex& m) : held(m.native) {}
    lock_guard(lock_guard&&) = delete;

private:
    friend class condition_variable;

    std::unique_lock<std::mutex> held;
};

// Lets a thread wait, with the guard's mutex released, until another wakes it. It may wake without a cause.
class condition_variable
{
public:
    void wait(lock_guard& guard) { native.wait(guard.held); }
    // False when the time ran out.
    bool timed_wait(lock_guard& guard, int ms)
    {
        return native.wait_for(guard.held, std::chrono::milliseconds(ms)) == std::cv_status::no_timeout;
    }

    void notify_one() { native.notify_one(); }
    void notify_all() { native.notify_all(); }

private:
    std::condition_variable native;
};
