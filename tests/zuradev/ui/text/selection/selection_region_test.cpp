#include "zuradev/ui/text/selection/selection_region.h"

#include <gtest/gtest.h>

using Region = SelectionRegion;

TEST(SelectionRegion, MeetsAnother)
{
    struct
    {
        Region x, y;
        bool intersects, orAdjacentIfEmpty;
        Region intersection, cover;
    } cases[] = {
        { { 0, 5 }, { 5, 9 }, false, false, { 0, 0 }, { 0, 9 } },
        { { 6, 2 }, { 4, 9 }, true, true, { 4, 6 }, { 9, 2 } },
        { { 2, 6 }, { 6, 2 }, true, true, { 2, 6 }, { 2, 6 } },
        { { 2, 6 }, { 2, 4 }, true, true, { 2, 4 }, { 2, 6 } },
        { { 4, 4 }, { 6, 2 }, true, true, { 4, 4 }, { 2, 6 } },
        { { 6, 6 }, { 6, 2 }, false, true, { 0, 0 }, { 2, 6 } },
        { { 3, 3 }, { 3, 3 }, true, true, { 0, 0 }, { 3, 3 } },
        { { 3, 3 }, { 4, 4 }, false, false, { 0, 0 }, { 3, 4 } },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.x << c.y);
        EXPECT_EQ(c.x.cover(c.y), c.cover);
        for (auto [x, y] : { std::pair(c.x, c.y), std::pair(c.y, c.x) })
        {
            EXPECT_EQ(x.intersects(y), c.intersects);
            EXPECT_EQ(x.intersectsOrAdjacentIfEmpty(y), c.orAdjacentIfEmpty);
            EXPECT_EQ(x.intersection(y), c.intersection);
        }
    }
}

TEST(SelectionRegion, FollowsThreeCharactersInsertedAtFive)
{
    struct
    {
        Region before;
        bool stay;
        Region after;
    } cases[] = {
        { { 5, 5 }, true, { 5, 5 } },   { { 5, 5 }, false, { 8, 8 } }, { { 6, 6 }, true, { 9, 9 } },
        { { 5, 9 }, true, { 8, 12 } },  { { 9, 5 }, true, { 12, 8 } }, { { 2, 5 }, false, { 2, 5 } },
        { { 9, 2 }, false, { 12, 2 } },
    };
    for (auto& c : cases)
    {
        Region region = c.before;
        region.charactersInserted(5, 3, c.stay, true);
        EXPECT_EQ(region, c.after) << c.before;
    }
}

TEST(SelectionRegion, FollowsTheErasureOfFourToEight)
{
    std::pair<Region, Region> cases[] = {
        { { 2, 6 }, { 2, 4 } },  { { 5, 7 }, { 4, 4 } }, { { 9, 12 }, { 5, 8 } },
        { { 12, 2 }, { 8, 2 } }, { { 1, 4 }, { 1, 4 } },
    };
    for (auto [region, expected] : cases)
    {
        region.charactersErased({ 8, 4 }, true);
        EXPECT_EQ(region, expected);
    }
}

TEST(SelectionRegion, Prints)
{
    std::wostringstream wide;
    wide << Region(3, 7, 1.5);
    EXPECT_EQ(wide.str(), L"(3,7:1.5)");
    EXPECT_EQ(testing::PrintToString(Region(12, 5)), "(12,5:-1)");
}
