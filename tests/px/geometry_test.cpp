#include "px/geometry.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(Geometry, Intersections)
{
    const rect square = { 0, 0, 10, 10 };
    const struct
    {
        rect other, common;
        bool overlap;
    } cases[] = {
        { { 9, 8, 20, 20 }, { 9, 8, 10, 10 }, true },    { { 2, 3, 4, 5 }, { 2, 3, 4, 5 }, true },
        { { 10, 0, 20, 10 }, { 10, 0, 10, 10 }, false }, // they only touch
        { { 0, -5, 10, 0 }, { 0, 0, 10, 0 }, false },    { { 20, 20, 30, 30 }, { 20, 20, 10, 10 }, false },
    };
    for (auto& c : cases)
    {
        EXPECT_EQ(intersect(square, c.other), c.common);
        EXPECT_EQ(intersects(square, c.other), c.overlap) << c.other;
        EXPECT_EQ(intersects(c.other, square), c.overlap) << c.other;
        EXPECT_EQ(c.common.empty(), !c.overlap) << c.other;
    }
}

TEST(Geometry, EncompassGrowsOnlyTowardsThePoint)
{
    EXPECT_EQ(encompass(rect{ 0, 0, 10, 10 }, { -1.5, 12 }), (rect{ -1.5, 0, 10, 12 }));
    EXPECT_EQ(encompass(recti{ 0, 0, 10, 10 }, { 12, -1 }), (recti{ 0, -1, 12, 10 }));
}

TEST(Geometry, Prints)
{
    std::ostringstream out;
    out << rect{ 0.5, 1, 2, 3 } << recti{ 4, 5, 6, 7 };
    EXPECT_EQ(out.str(), "(0.5,1 2,3)(4,5 6,7)");
}
