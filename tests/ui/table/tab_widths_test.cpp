#include "ui/table/tab_widths.h"

#include <gtest/gtest.h>

TEST(TabWidths, GrowInStagesWhileTheBudgetLasts)
{
    const std::vector<tab_wish> wishes = { { 90, 100 }, { 140, 150 }, { 190, 200 } };
    const std::pair<int, std::vector<int>> cases[] = {
        { 50, { 40, 40, 40 } },     // never below the minimum
        { 130, { 44, 43, 43 } },    // what cannot be shared evenly goes to the first
        { 400, { 90, 140, 170 } },  // all content before any margin
        { 435, { 95, 145, 195 } },  // the margins
        { 470, { 120, 150, 200 } }, // the median
        { 510, { 155, 155, 200 } }, // the full width
        { 900, { 180, 180, 200 } },
    };
    for (const auto& [budget, expected] : cases)
        EXPECT_EQ(calculate_tab_widths(wishes, 40, 180, budget), expected) << budget;
}
