#include "base/thread.h"
#include "tests/support/log_capture.h"
#include "zuradev/ui/text/util/geometry_output.h"
#include "zuradev/ui/text/util/statistics.h"
#include "zuradev/ui/text/util/timer.h"

#include <gmock/gmock.h>

namespace
{

TEST(Statistics, DumpsTheGroupsThatHaveMembersNewestFirst)
{
    const SummaryData none(&stats::generalSummaries.head, "none");
    SummaryData one(&stats::generalSummaries.head, "one");
    one.min = one.max = one.sum = 1.5;
    one.count = 1;
    SummaryData three(&stats::generalSummaries.head, "three");
    std::tie(three.min, three.max, three.sum, three.count, three.mean, three.m2) = std::tuple(1, 5, 9, 3, 3, 8);
    CountData counter(&stats::generalCounts.head, "counter");
    counter.count = 7;

    const log_capture log;
    stats::dumpStats();
    stats::generalSummaries.head = nullptr;
    stats::generalCounts.head = nullptr;
    EXPECT_THAT(log.lines(),
                testing::ElementsAre("",
                                     "General SummaryData: \n"
                                     "\tthree                           : mean 3, stddev 2, min 1, max 5, sum 9, n 3\n"
                                     "\tone                             : min 1.5, max 1.5, sum 1.5, n 1\n"
                                     "\tnone                            : n 0\n",
                                     "General CountData: \n"
                                     "\tcounter                         : count 7\n"));
}

TEST(Statistics, TimerCountsEveryMomentOnce)
{
    const uint64_t start = timestamp_now();
    zevur::Timer timer;
    sleep_in_ms(20);
    const float first = timer.timeDelta();
    const float second = timer.timeDelta();
    EXPECT_GE(first, 0.019f);
    EXPECT_LE(first + second, timestamp_to_seconds(int64_t(timestamp_now() - start)) + 0.001);
}

TEST(Statistics, GeometryHasStreamForms)
{
    std::ostringstream narrow;
    std::wostringstream wide;
    narrow << interval2d{ 1, 2, 3, 4.5 } << ' ' << basic_vector3<float>{ 1, 2, 3 };
    wide << interval2d{ 1, 2, 3, 4.5 } << ' ' << basic_vector3<float>{ 1, 2, 3 };
    EXPECT_EQ(narrow.str(), "1,2 - 3,4.5 (1,2,3)");
    EXPECT_EQ(wide.str(), L"(1,2) - (3,4.5) (1,2,3)");
}

} // namespace
