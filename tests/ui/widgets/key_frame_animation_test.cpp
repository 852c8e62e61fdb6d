#include "ui/widgets/key_frame_animation.h"

#include "tests/support/main_loop.h"
#include "ui/control/control.h"

#include <gtest/gtest.h>

TEST(KeyFrameAnimation, WaitsEasesAndEnds)
{
    const auto moved = make_sp<control>();
    moved->set_bounds({ 1, 1, 4, 4 });
    animate_position(moved.get(), axis::vertical, { { 14, 0 }, { 10, 16 }, { 14, 50 }, { 16, 50 } });
    animate_size(moved.get(), axis::horizontal, { { 15, 3 }, { 16, 9 } });
    EXPECT_EQ(destination_bounds(moved.get()), rect({ 1, 50, 10, 53 }));

    for (const auto& [time, y] : { std::pair{ 9, 1.0 }, { 11, 13.5 }, { 12, 8 }, { 14, 50 } })
    {
        EXPECT_TRUE(moved->tick_animations(time));
        EXPECT_EQ(moved->bounds(), rect({ 1, y, 4, y + 3 })) << time;
    }
    EXPECT_FALSE(moved->tick_animations(16));
    EXPECT_EQ(moved->bounds(), rect({ 1, 50, 10, 53 }));
}

TEST(RemoveAnimation, RemovesOnTheNextTurnAndHoldsNothingBefore)
{
    start_main_loop();
    const auto parent = make_sp<control>();
    for (const double time : { 1, 100 })
    {
        parent->add_child(new control);
        animate_removal(parent->children().back().get(), time);
        parent->children().back()->tick_animations(1);
    }
    EXPECT_EQ(parent->children().size(), 2u);
    drain_main_queue();
    EXPECT_EQ(parent->children().size(), 1u); // which would leak if its animation held it
}
