#include "ui/control/scroll_animation.h"

#include <gmock/gmock.h>

namespace
{

struct ScrollAnimation : testing::Test
{
    static constexpr double frame = 1.0 / 60;

    scroll_animation start(double from, double to, double speed)
    {
        positions = { from };
        return { "scroll", now, to, speed, from, [this](double position) { positions.push_back(position); } };
    }

    // True when it has ended.
    bool run(scroll_animation& animation, int frames)
    {
        while (frames-- > 0)
            if (!animation.advance_time(now += frame))
                return true;
        return false;
    }

    double velocity_at(size_t step) const { return (positions[step] - positions[step - 1]) / frame; }

    double now = 100;
    std::vector<double> positions;
};

} // namespace

TEST_F(ScrollAnimation, GathersSpeedBrakesAndStopsOnTheTarget)
{
    scroll_animation animation = start(0, 100, 1);
    ASSERT_TRUE(run(animation, 120));
    EXPECT_TRUE(std::ranges::is_sorted(positions));
    EXPECT_NEAR(velocity_at(20), 50, 0.01);
    EXPECT_NEAR(velocity_at(50), 100, 0.01);
    EXPECT_LT(velocity_at(positions.size() - 2), 30);
    EXPECT_EQ(positions.back(), 100);
}

TEST_F(ScrollAnimation, TurnsWithoutAJerk)
{
    scroll_animation animation = start(0, 100, 1);
    run(animation, 30);
    EXPECT_FALSE(animation.target(-20, 1, positions.back()));
    EXPECT_EQ(animation.get_target(), -20);
    ASSERT_TRUE(run(animation, 600));
    EXPECT_NEAR(velocity_at(31), velocity_at(30) - 150 * frame, 0.01);
    EXPECT_EQ(positions.back(), -20);
}

TEST_F(ScrollAnimation, EndsAtOnceWhereItCouldNeverArrive)
{
    for (const auto& [from, speed] : { std::pair{ 7.0, 1.0 }, { 0, 0 }, { 0, -1 }, { NAN, 1 }, { INFINITY, 1 } })
    {
        scroll_animation animation = start(from, 7, speed);
        EXPECT_TRUE(run(animation, 1)) << from << ' ' << speed;
        EXPECT_EQ(positions.back(), 7);
    }
}
