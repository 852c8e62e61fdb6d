#include "base/thread.h"

#include <cassert>
#include <chrono>
#include <memory>
#include <thread>

namespace
{

constexpr size_t stack_size = 8 * 1024 * 1024;

} // namespace

thread::~thread()
{
    if (joinable)
        pthread_detach(handle);
}

int thread::run(void* (*function)(void*), void* argument)
{
    return run([=] { function(argument); });
}

int thread::run(std::function<void()> function)
{
    assert(!joinable);
    using body = std::function<void()>;
    const auto start = [](void* owned) -> void* {
        (*std::unique_ptr<body>(static_cast<body*>(owned)))();
        return nullptr;
    };

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stack_size);
    auto owned = std::make_unique<body>(std::move(function));
    const int result = pthread_create(&handle, &attributes, start, owned.get());
    pthread_attr_destroy(&attributes);

    joinable = result == 0;
    if (joinable)
        owned.release();
    return result;
}

bool thread::join()
{
    if (!joinable || pthread_join(handle, nullptr) != 0)
        return false;
    joinable = false;
    return true;
}

bool thread::timed_join(int)
{
    return join();
}

void sleep_in_ms(int ms)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}
