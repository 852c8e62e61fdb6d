#include "base/long_work.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace
{

void take_steps_for_ever()
{
    for (;;)
        take_step();
}

TEST(LongWork, EndsWithItsTime)
{
    const time_limit limit(1ms);
    const time_limit inner(1h); // the outer one holds
    EXPECT_THROW(take_steps_for_ever(), std::runtime_error);
}

TEST(LongWork, IsDoneInSlicesWhileItsOwnerWaits)
{
    constexpr int last = 1'000'000;
    int count = 0;
    sliced_work work([&] {
        const time_limit limit(0ms); // slices are no reason to end
        for (; count < last; ++count)
            take_step();
    });
    EXPECT_EQ(count, 0);
    int slices = 1;
    for (int before = 0; !work.go_on(0ms); ++slices)
        EXPECT_GT(count, std::exchange(before, count));
    EXPECT_EQ(count, last);
    EXPECT_GT(slices, 2);
    EXPECT_TRUE(work.go_on(0ms)) << "it stays done";
}

TEST(LongWork, HandsItsFailureOver)
{
    sliced_work work([] { throw std::out_of_range("too far"); });
    EXPECT_THROW(work.go_on(1h), std::out_of_range);
    EXPECT_TRUE(work.go_on(1h));
}

TEST(LongWork, EndsWithItsOwner)
{
    bool has_begun = false, has_ended = false;
    const auto work = [&] {
        const std::shared_ptr<void> guard(nullptr, [&](void*) { has_ended = true; });
        has_begun = true;
        take_steps_for_ever();
    };
    {
        const sliced_work unused(work);
    }
    EXPECT_FALSE(has_begun);
    {
        sliced_work endless(work);
        EXPECT_FALSE(endless.go_on(1ms));
        EXPECT_FALSE(has_ended);
    }
    EXPECT_TRUE(has_ended);
}

} // namespace
