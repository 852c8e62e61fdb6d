#include "px/detail/io_scheduler.h"

#include "px/main_queue.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"

#include <gmock/gmock.h>

#include <thread>

using testing::ElementsAre;

namespace
{
struct steps
{
    std::function<void()> work = [] {}, async = [] {}, main = [] {}, destroyed = [] {};
};

class scripted_request : public io_request
{
public:
    explicit scripted_request(steps script) : script(std::move(script)) {}
    ~scripted_request() override { script.destroyed(); }

    bool run(io_worker* worker) override
    {
        script.work();
        worker->post_result(std::make_unique<result>(this));
        return true;
    }

private:
    struct result : result_helper
    {
        explicit result(scripted_request* request) : request(request) {}
        void run_async() override { request->script.async(); }
        void run_main() override { request->script.main(); }

        SP<scripted_request> request;
    };

    steps script;
};

void submit(io_scheduler& scheduler, steps script, int priority = 0)
{
    scheduler.submit_request(new scripted_request(std::move(script)), priority);
}

void finish(io_scheduler& scheduler)
{
    ASSERT_TRUE(run_until([&] { return scheduler.is_idle(); }));
}

// Without running the loop.
bool reaches(const std::atomic<int>& count, int wanted)
{
    for (int waited = 0; count < wanted && waited < 30'000; ++waited)
        sleep_in_ms(1);
    return count >= wanted;
}
} // namespace

TEST(IoScheduler, ServesTheMostUrgentFirst)
{
    io_scheduler scheduler(px_get_work_queue(), 1, 1);
    // Its result fills the window, so the worker takes nothing more until the loop runs.
    std::atomic<int> started = 0;
    submit(scheduler, { .work = [&] { ++started; } });
    ASSERT_TRUE(reaches(started, 1));

    std::string order;
    for (auto [name, priority] : { std::pair{ 'a', 3 }, { 'b', 7 }, { 'c', 3 }, { 'd', 0 } })
        submit(scheduler, { .main = [&order, name = name] { order += name; } }, priority);
    finish(scheduler);
    EXPECT_EQ(order, "dacb");
}

TEST(IoScheduler, ABusyMainThreadStopsTheWorkers)
{
    io_scheduler scheduler(px_get_work_queue(), 2, 4);
    std::atomic<int> started = 0;
    int delivered = 0, most_ahead = 0;
    for (int i = 0; i < 100; ++i)
        submit(scheduler, { .work = [&] { ++started; },
                            .main = [&] { most_ahead = std::max(most_ahead, started - delivered++); } });

    ASSERT_TRUE(reaches(started, 8));
    sleep_in_ms(50);
    finish(scheduler);
    EXPECT_EQ(delivered, 100);
    EXPECT_EQ(most_ahead, 8);
}

TEST(IoScheduler, EveryStepRunsOnItsThread)
{
    struct threads
    {
        std::thread::id work, async, main, destroyed;
    };
    const auto note = [](std::thread::id& id) { return [&id] { id = std::this_thread::get_id(); }; };

    io_scheduler scheduler(px_get_work_queue(), 2, 4);
    std::vector<threads> requests(2000);
    for (threads& r : requests)
        submit(scheduler, { note(r.work), note(r.async), note(r.main), note(r.destroyed) });
    finish(scheduler);

    const std::thread::id main = std::this_thread::get_id(), callback = requests[0].async;
    ASSERT_NE(callback, main);
    for (const threads& r : requests)
    {
        ASSERT_THAT(r.work, testing::Not(testing::AnyOf(main, callback)));
        ASSERT_THAT(std::vector({ r.async, r.main, r.destroyed }), ElementsAre(callback, main, main));
    }
}

TEST(IoScheduler, ACallbackThatThrowsKeepsNoPlaceInTheWindow)
{
    const log_capture log;
    io_scheduler scheduler(px_get_work_queue(), 1, 1);
    bool delivered = false;
    submit(scheduler,
           { .async = [] { throw std::runtime_error("one"); }, .main = [] { throw std::runtime_error("two"); } });
    submit(scheduler, { .main = [&] { delivered = true; } });
    finish(scheduler);
    EXPECT_TRUE(delivered);
    EXPECT_THAT(log.lines(), ElementsAre("Unhandled exception: one", "Unhandled exception: two"));
}

TEST(IoScheduler, MayEndBeforeItsWork)
{
    std::atomic<int> started = 0;
    int destroyed = 0;
    {
        io_scheduler scheduler(px_get_work_queue(), 1, 2);
        for (int i = 0; i < 5; ++i)
            submit(scheduler, { .work = [&] { ++started; }, .destroyed = [&] { ++destroyed; } });
        ASSERT_TRUE(reaches(started, 2));
    }
    drain_main_queue();
    EXPECT_EQ(started, 2);
    EXPECT_EQ(destroyed, 5);
}
