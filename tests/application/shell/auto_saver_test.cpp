#include "application/shell/auto_saver.h"

#include "base/clock.h"
#include "tests/support/main_loop.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{

constexpr int delay_ms = 60;

} // namespace

TEST(AutoSaver, GathersRequestsAndKeepsItsDistance)
{
    start_main_loop();
    std::vector<int64_t> times;
    auto_saver saver([&] { times.push_back(time_now_milliseconds()); }, delay_ms);

    const int64_t asked = time_now_milliseconds();
    for (const size_t expected : { 1u, 2u })
    {
        for (int i = 0; i < 5; i++)
            saver.auto_save_required();
        ASSERT_TRUE(run_until([&] { return times.size() == expected; }));
    }
    run_for(3 * delay_ms * 1ms);

    ASSERT_EQ(times.size(), 2u);
    EXPECT_GE(times[0] - asked, delay_ms - 2);
    EXPECT_GE(times[1] - times[0], delay_ms - 2);
}

TEST(AutoSaver, SavesAtOnceWhenAskedToButNotWhileSuspended)
{
    start_main_loop();
    int saves = 0;
    auto saver = std::make_unique<auto_saver>([&] { ++saves; });
    for (int expected : { 1, 2 })
    {
        saver->auto_save_required_now();
        drain_main_queue();
        EXPECT_EQ(saves, expected);
    }

    saver->auto_save_required_now();
    saver->suspended = true;
    drain_main_queue();
    saver->suspended = false;
    saver->auto_save_required_now();
    saver.reset();
    drain_main_queue();
    EXPECT_EQ(saves, 2);
}
