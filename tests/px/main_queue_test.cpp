#include "px/timer.h"

#include "base/clock.h"
#include "px/application.h"
#include "px/gtk/run_loop.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"

#include <gtest/gtest.h>

#include <optional>
#include <thread>

using namespace std::chrono_literals;

namespace
{
struct MainQueue : testing::Test
{
    MainQueue()
    {
        drain_main_queue();
        trace.clear();
    }
    ~MainQueue() override { g_window_hooks = hooks_before; }

    static void post(char mark, int ms = 0)
    {
        px_set_timeout([mark] { trace += mark; }, ms);
    }

    static inline std::string trace;
    const window_hooks hooks_before = g_window_hooks;
};
} // namespace

TEST_F(MainQueue, RunsItemsWhenTheyAreDue)
{
    const int64_t start = time_now_milliseconds();
    post('a');
    px_set_timeout([](void* mark) { trace += *static_cast<char*>(mark); }, const_cast<char*>("b"), 0);
    post('c', 20);
    post('d', 60);
    EXPECT_EQ(trace, "");

    ASSERT_TRUE(run_until([] { return trace.size() == 4; }));
    EXPECT_EQ(trace, "abcd");
    EXPECT_GE(time_now_milliseconds() - start, 60);
}

TEST_F(MainQueue, ATimerRunsTheLatestFunctionAndNoneOnceItIsGone)
{
    std::optional<px_timer> timer(std::in_place);
    const auto note = [](char mark) { return [mark] { trace += mark; }; };
    timer->start(note('a'), 0);
    timer->start(note('b'), 0);
    EXPECT_TRUE(timer->is_running());
    drain_main_queue();
    EXPECT_FALSE(timer->is_running());
    timer->start(note('c'), 0);
    timer->stop();
    drain_main_queue();

    // It may be started and deleted by its own function.
    timer->start(
        [&, kept = std::string("d")] {
            timer->start(note('e'), 0);
            timer.reset();
            trace += kept;
        },
        0);
    drain_main_queue();
    EXPECT_EQ(trace, "bd");
}

TEST_F(MainQueue, AShortDelayOvertakesALongOne)
{
    px_set_timeout([] {}, 3'600'000);
    drain_main_queue();
    post('a', 10);
    EXPECT_TRUE(run_until([] { return trace == "a"; }));
}

// Nothing but the posts wakes this loop, so a wake-up that gets lost makes it hang.
TEST_F(MainQueue, OtherThreadsWakeTheLoop)
{
    constexpr int posts = 5000;
    const std::thread::id main = std::this_thread::get_id();
    nested_loop loop;
    int next[2] = {};
    const auto receive = [&](int sender, int number) {
        EXPECT_EQ(std::this_thread::get_id(), main);
        EXPECT_EQ(number, next[sender]++);
        if (next[0] + next[1] == 2 * posts)
            loop.stop();
    };
    const auto send = [&](int sender) {
        for (int i = 0; i < posts; ++i)
            px_set_timeout([=, &receive] { receive(sender, i); }, 0);
    };
    const std::jthread first(send, 0), second(send, 1);
    EXPECT_TRUE(loop.run());
}

TEST_F(MainQueue, ALoopWithinAnItemRunsTheOthersOnce)
{
    px_set_timeout(
        [] {
            trace += '(';
            post('c');
            EXPECT_TRUE(run_until([] { return trace.ends_with('c'); }));
            trace += ')';
        },
        0);
    post('a');
    post('b');

    ASSERT_TRUE(run_until([] { return trace.ends_with(')'); }));
    drain_main_queue();
    EXPECT_EQ(trace, "(abc)");
}

TEST_F(MainQueue, AnItemThatRunsALoopHoldsUpNoTimer)
{
    px_set_timeout([] { EXPECT_TRUE(run_until([] { return trace == "a"; })); }, 0);
    post('a', 30);
    drain_main_queue();
}

TEST_F(MainQueue, QuittingEndsAllLoopsThatRun)
{
    const auto run_dialog = [] { trace += nested_loop().run() ? "answered " : "abandoned "; };
    px_set_timeout(run_dialog, 0);
    px_set_timeout(run_dialog, 0);
    px_set_timeout(abandon_nested_loops, 0);
    px_set_timeout(run_dialog, 0);
    drain_main_queue();
    EXPECT_EQ(trace, "abandoned abandoned abandoned ");

    nested_loop later;
    px_set_timeout([&] { later.stop(); }, 0);
    EXPECT_TRUE(later.run());
}

TEST_F(MainQueue, NoWorkFollowsAQuitEvenAnEarlyOne)
{
    post('a');
    px_set_timeout(px_exit_event_loop, 0);
    post('b');
    px_run_event_loop();
    EXPECT_EQ(trace, "a");

    px_exit_event_loop();
    px_run_event_loop();
    EXPECT_EQ(trace, "a");
}

TEST_F(MainQueue, AnExceptionIsLoggedAndTheRestGoesOn)
{
    const log_capture log;
    px_set_timeout([] { throw std::runtime_error("out of luck"); }, 0);
    px_set_timeout([] { throw 1; }, 0);
    post('a');
    drain_main_queue();
    EXPECT_EQ(trace, "a");
    EXPECT_EQ(log.text(), "Unhandled exception: out of luck\nUnhandled exception\n");
}

TEST_F(MainQueue, WindowsHearOfEveryItemAndOnceOfTheEnd)
{
    g_window_hooks.pre_paint = [] { trace += '.'; };
    post('a');
    post('b');
    drain_main_queue();
    run_for(20ms);
    EXPECT_EQ(trace, "a.b.");

    g_window_hooks.pre_sleep = [] { trace += 'z'; };
    post('c');
    drain_main_queue();
    run_for(20ms);
    EXPECT_EQ(trace, "a.b.c.z");
}

TEST_F(MainQueue, ALongBatchLeavesRoomForFrames)
{
    g_window_hooks.pre_sleep = [] { trace += 'z'; };
    for (int i = 0; i < 4; i++)
        px_set_timeout(
            [] {
                std::this_thread::sleep_for(20ms);
                trace += 'a';
            },
            0);
    ASSERT_TRUE(run_until([] { return std::ranges::count(trace, 'a') == 4; }));
    EXPECT_NE(trace.find('z'), std::string::npos) << trace;
}

TEST_F(MainQueue, EndlessWorkLeavesRoomForFrames)
{
    g_window_hooks.pre_sleep = [] { trace += 'z'; };
    bool busy = true;
    const std::function<void()> work = [&] {
        if (busy)
            px_set_timeout(work, 0);
    };
    work();
    EXPECT_TRUE(run_until([] { return trace.size() >= 3; }));
    busy = false;
    drain_main_queue();
}

TEST_F(MainQueue, AHoldPutsEverythingOff)
{
    g_window_hooks.pre_sleep = [] { trace += 'z'; };
    px_set_timeout(
        [] {
            const work_hold hold;
            post('b');
            post('c', 1);
            request_pre_sleep();
            run_for(30ms);
            trace += "held ";
        },
        0);
    post('a');
    ASSERT_TRUE(run_until([] { return trace.find('c') != std::string::npos && trace.ends_with('z'); }));
    EXPECT_TRUE(trace.starts_with("held a")) << trace;
}
