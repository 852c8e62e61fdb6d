#include "px/color.h"

#include <gmock/gmock.h>

namespace
{
MATCHER_P(IsNear, expected, "")
{
    const auto near = [](float a, float b) { return std::abs(a - b) < 1e-5f; };
    return near(arg.r, expected.r) && near(arg.g, expected.g) && near(arg.b, expected.b) && near(arg.a, expected.a);
}
} // namespace

TEST(Color, ConvertsBetweenRgbAndHsv)
{
    const struct
    {
        fcolor rgb, hsv;
    } cases[] = {
        { { 0, 0, 0, 1 }, { 0, 0, 0, 1 } },
        { { 0.5, 0.5, 0.5, 1 }, { 0, 0, 0.5, 1 } },
        { { 1, 0, 0, 1 }, { 0, 1, 1, 1 } },
        { { 0, 0, 1, 1 }, { 2 / 3.f, 1, 1, 1 } },
        // Two channels are the largest.
        { { 1, 1, 0, 1 }, { 1 / 6.f, 1, 1, 1 } },
        { { 0, 1, 1, 1 }, { 0.5, 1, 1, 1 } },
        { { 1, 0, 1, 1 }, { 5 / 6.f, 1, 1, 1 } },
        // A quarter into each sector.
        { { 0.8, 0.5, 0.4, 1 }, { 0.25f / 6, 0.5, 0.8, 1 } },
        { { 0.7, 0.8, 0.4, 1 }, { 1.25f / 6, 0.5, 0.8, 1 } },
        { { 0.4, 0.8, 0.5, 1 }, { 2.25f / 6, 0.5, 0.8, 1 } },
        { { 0.4, 0.7, 0.8, 1 }, { 3.25f / 6, 0.5, 0.8, 1 } },
        { { 0.5, 0.4, 0.8, 1 }, { 4.25f / 6, 0.5, 0.8, 1 } },
        { { 0.8, 0.4, 0.7, 1 }, { 5.25f / 6, 0.5, 0.8, 1 } },
    };
    for (auto& c : cases)
    {
        EXPECT_THAT(rgb_to_hsv(c.rgb), IsNear(c.hsv));
        EXPECT_THAT(hsv_to_rgb(c.hsv), IsNear(c.rgb));
    }
    EXPECT_EQ(hsv_to_rgb({ 1, 1, 1, 0 }), (fcolor{ 1, 0, 0, 1 }));
    EXPECT_EQ(hsv_to_rgb({ -0.1, 1, 1, 0 }), (fcolor{ 0, 0, 0, 1 }));
}

TEST(Color, DarkenKeepsTheHueAndIsOpaque)
{
    EXPECT_THAT(darken({ 1, 0.5, 0.2, 0.3 }, 0.5), IsNear(fcolor{ 0.5, 0.25, 0.1, 1 }));
}

TEST(Color, LerpTakesTheShareOfTheFirst)
{
    EXPECT_EQ(lerp(0.25, { 1, 0, 1, 0 }, { 0, 1, 1, 0.5 }), (fcolor{ 0.25, 0.75, 1, 0.375 }));
}

TEST(Color, BytesPackAndPrintAsNumbers)
{
    const color c = { 1, 2, 65, 255 };
    EXPECT_EQ(c.packed(), 0xFF410201);
    EXPECT_EQ(testing::PrintToString(c), "(1 2 65 255)");
}
