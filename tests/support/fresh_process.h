#pragma once

#include <gtest/gtest.h>

#include <iostream>
#include <unistd.h>

// Runs the test again in a new process, where it goes on into the body: for what a library reads only once, or never
// forgets. What fails there fails here.
template <class Body>
void in_fresh_process(Body body)
{
    const auto run = [&] {
        body();
        const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        for (int i = 0; i < result.total_part_count(); i++)
            std::cerr << result.GetTestPartResult(i);
        _exit(result.Failed());
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}
