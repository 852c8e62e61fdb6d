#include "base/clock.h"
#include "base/thread_queue_runner.h"

#include <future>
#include <gtest/gtest.h>

namespace
{

constexpr int hour_ms = 3'600'000;

} // namespace

TEST(WorkQueue, HandsOutWhatIsDueInOrder)
{
    work_queue queue;
    std::string ran;
    const auto push = [&](char name, int ms) { queue.push_delayed([&ran, name] { ran += name; }, ms); };
    push('z', hour_ms);
    push('c', 1);
    push('a', 0);
    push('d', 1);
    push('b', 0);
    sleep_in_ms(3);

    std::vector<work_queue::entry> ready;
    int64_t next_due = 0;
    queue.extract_ready_items(&ready, &next_due);
    for (auto& entry : ready)
        (*entry.item)();
    EXPECT_EQ(ran, "abcd");
    EXPECT_NEAR(double(next_due - time_now_milliseconds()), hour_ms, 60'000);
}

TEST(ThreadQueueRunner, WakesForADelayedItemButNotEarly)
{
    work_queue queue;
    std::promise<int64_t> ran_at;
    thread_queue_runner runner(&queue);

    queue.push_delayed([] {}, hour_ms);
    const int64_t start = time_now_milliseconds();
    queue.push([&] { queue.push_delayed([&] { ran_at.set_value(time_now_milliseconds()); }, 30); });
    EXPECT_GE(ran_at.get_future().get() - start, 30);
}

TEST(ThreadQueueRunner, RunsAllThatIsDueBeforeItEnds)
{
    work_queue queue;
    int count = 0;
    {
        thread_queue_runner runner(&queue);
        thread pushers[4];
        for (thread& pusher : pushers)
            pusher.run([&] {
                for (int i = 0; i < 2500; ++i)
                    queue.push([&] { ++count; });
            });
        queue.push_delayed([&] { count = -1; }, hour_ms);
        for (thread& pusher : pushers)
            pusher.join();
    }
    EXPECT_EQ(count, 10'000);
    queue.push([] {}); // must not reach the runner that is gone
}

TEST(Thread, RunsOnWithItsLargeStackWhenNobodyJoins)
{
    std::promise<void> go;
    auto done = std::make_shared<std::promise<void>>();
    thread().run([done, started = go.get_future().share()] {
        started.wait();
        volatile char stack[6 * 1024 * 1024];
        stack[0] = 1;
        stack[sizeof stack - 1] = stack[0];
        done->set_value();
    });
    go.set_value();
    done->get_future().wait();
    EXPECT_FALSE(thread().join());
}
