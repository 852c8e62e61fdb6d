#include "tests/support/main_loop.h"
#include "ui/widgets/overlay_fade.h"
#include "ui/widgets/scroll_bar_control.h"

#include <gtest/gtest.h>

namespace
{

class plain_source final : public base_scroll_data_source
{
public:
    void set_scroll_position(point, bool) override {}
    point get_step_size() override { return {}; }
};

TEST(ScrollBar, ShapesItsPuck)
{
    const struct
    {
        double range, position;
        double start, end, factor;
    } cases[] = {
        { 400, 150, 75, 125, 2 },  { 10000, 9900, 180, 200, 55 }, // held at its margin
        { 400, -20, 0, 40, 2 },                                   // before the start
        { 400, 420, 160, 200, 2 }, { 50, 0, 0, 200, 0 },          { 0, 0, 0, 20, 0 },
    };
    start_main_loop();
    plain_source source;
    const auto bar = make_sp<scroll_bar_control>(&source, scroll_bar_orientation::horizontal);
    bar->puck()->set_content_margin({ 10, 6, 10, 6 });
    bar->set_bounds({ 0, 0, 200, 12 });
    for (const auto& c : cases)
    {
        source.update_scroll_data({ c.position, 1 }, {}, { c.range, 2 }, { 100, 3 });
        EXPECT_EQ(bar->puck()->bounds(), (rect{ c.start, 0, c.end, 12 })) << c.range << " " << c.position;
        EXPECT_EQ(bar->position_adjust_factor(), c.factor) << c.range;
    }
}

TEST(OverlayFade, HoldsAndThenFades)
{
    overlay_fade fade;
    fade.prolong(9);
    EXPECT_EQ(fade.advance(9), 0) << "the pointer alone shows nothing";
    fade.flash(10);
    EXPECT_EQ(fade.advance(10.44), 1);
    EXPECT_NEAR(fade.advance(10.525), 0.5, 0.01);
    EXPECT_TRUE(fade.is_running());
    EXPECT_EQ(fade.advance(10.61), 0);
    EXPECT_FALSE(fade.is_running());
}

TEST(OverlayFade, StaysForAGestureAndForThePointer)
{
    overlay_fade fade;
    fade.set_gesture(true, 0);
    EXPECT_EQ(fade.advance(50), 1);
    EXPECT_FALSE(fade.shows_track() || fade.is_running());
    fade.count_pointer(true, 50);
    fade.set_gesture(false, 60);
    EXPECT_EQ(fade.advance(70), 1);
    EXPECT_TRUE(fade.shows_track());
    fade.count_pointer(false, 80);
    EXPECT_EQ(fade.advance(80.4), 1);
    EXPECT_EQ(fade.advance(80.7), 0);
}

} // namespace
