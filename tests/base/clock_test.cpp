#include "base/clock.h"
#include "base/mutex.h"

#include <ctime>
#include <gtest/gtest.h>

TEST(Clock, CountsFromTheYear2000)
{
    EXPECT_EQ(time_at_date_in_seconds(2000, 1, 2), 86400);
    EXPECT_EQ(time_at_date_in_seconds(1999, 12, 31), -86400);
    EXPECT_THROW(time_at_date_in_seconds(2013, 2, 30), std::out_of_range);
    EXPECT_THROW(time_at_date_in_seconds(1399, 1, 1), std::out_of_range);

    const double now = double(std::time(nullptr)) + time_at_date_in_seconds(1970, 1, 1);
    EXPECT_NEAR(time_now_seconds(), now, 30);
    EXPECT_NEAR(double(time_now_milliseconds()) / 1000, now, 30);
}

TEST(Clock, MeasuresATimedWait)
{
    mutex lock;
    condition_variable nobody;
    lock_guard guard(lock);
    const uint64_t start = timestamp_now();
    EXPECT_FALSE(nobody.timed_wait(guard, 20));
    const double waited = timestamp_to_seconds(int64_t(timestamp_now() - start));
    EXPECT_GE(waited, 0.020);
    EXPECT_LT(waited, 15);
}
