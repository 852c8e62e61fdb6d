#include "ui/table/index_set.h"

#include "tests/support/random_input.h"

#include <gtest/gtest.h>

TEST(IndexSet, JoinsRunsThatTouchAndPrintsThem)
{
    index_set set;
    EXPECT_EQ(testing::PrintToString(set), "[]");
    for (const auto [start, end] : { index_set::span{ -1, 0 }, { 0, 3 }, { 5, 6 }, { 8, 8 } })
        set.add(start, end);
    EXPECT_EQ(testing::PrintToString(set), "[(-1,3), (5,6)]");
    EXPECT_TRUE(set.contains(-1));
    EXPECT_EQ(set.nth(set.size()), 6);
}

TEST(IndexSet, AgreesWithAFlagForEachRow)
{
    random_input random(0.5);
    index_set set;
    std::vector<char> flags(60);
    while (random.has_time())
    {
        const int first = int(random.below(flags.size() + 1));
        const int count = int(random.below(std::min<size_t>(flags.size() - first, 8) + 1));
        const auto at = flags.begin() + first;
        switch (random.below(4))
        {
        case 0:
            set.add(first, first + count);
            std::fill_n(at, count, true);
            break;
        case 1:
            set.remove(first, first + count);
            std::fill_n(at, count, false);
            break;
        case 2:
            update_index_set_for_erase(set, first, count);
            flags.erase(at, at + count);
            break;
        default:
            update_index_set_for_insert(set, first, flags.size() < 60 ? 5 : 0);
            flags.insert(at, flags.size() < 60 ? 5 : 0, false);
        }

        // Asking only up to some row leaves the sums half made for the next change.
        int members = 0;
        for (int row = 0, end = int(random.below(flags.size() + 1)); row < end; ++row)
        {
            ASSERT_EQ(set.contains(row), bool(flags[row])) << set << row;
            ASSERT_EQ(set.count_below(row), members) << set << row;
            ASSERT_TRUE(!flags[row] || set.nth(members++) == row) << set << row;
        }
        ASSERT_EQ(set.size(), std::ranges::count(flags, true));
        set.check();
    }
}
