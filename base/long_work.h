// Work whose length nobody can foresee, such as a search by regular expression. It calls take_step() in its inner
// loops, and can then be bounded in time, or be done in slices.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

// Called every few thousand steps of a thread, and may throw to end the work.
class step_watcher
{
public:
    virtual void steps_taken() = 0;

protected:
    ~step_watcher() = default;
};

namespace long_work
{

constexpr int steps_between_looks = 16 * 1024;
constinit inline thread_local int steps_until_look = steps_between_looks;
constinit inline thread_local step_watcher* watcher = nullptr;
constinit inline thread_local unsigned pauses = 0; // how often this thread has waited for its owner in sliced work

void look();

} // namespace long_work

inline void take_step()
{
    if (--long_work::steps_until_look <= 0) [[unlikely]]
        long_work::look();
}

// While one lives, work of its thread ends with an exception once it has taken that long. Within another time limit, or
// in sliced work, it does nothing.
class time_limit : step_watcher
{
public:
    [[nodiscard]] explicit time_limit(std::chrono::milliseconds most);
    time_limit(const time_limit&) = delete;
    ~time_limit();

private:
    void steps_taken() override;

    const std::chrono::steady_clock::time_point end;
    const bool is_outermost;
};

// Work that its owner does bit by bit. It has a thread for the sake of its stack, but runs only while the owner waits
// in go_on(). So it may read whatever the owner may, as long as the owner changes none of that in between.
class sliced_work
{
public:
    explicit sliced_work(std::function<void()> work);
    // Ends the work where it stands, and returns when it reads nothing more.
    ~sliced_work();

    // Goes on for about so long. True once the work is done; what it throws comes out here.
    bool go_on(std::chrono::milliseconds slice);

private:
    class course;

    const std::unique_ptr<course> work;
};
