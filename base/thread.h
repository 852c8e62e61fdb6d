#pragma once

#include <functional>
#include <pthread.h>

// Every thread of the program starts here. One that is destroyed without a join runs on by itself.
class thread
{
public:
    thread() = default;
    thread(const thread&) = delete;
    thread& operator=(const thread&) = delete;
    ~thread();

    // Starts the thread, with a stack of 8 MiB. Answers 0 or the system's error number.
    int run(void* (*function)(void*), void* argument);
    int run(std::function<void()> function);

    // Both wait until the thread has ended, however long that takes. False when it was not started.
    bool join();
    bool timed_join(int ms);

private:
    pthread_t handle{};
    bool joinable = false;
};

void sleep_in_ms(int ms);
