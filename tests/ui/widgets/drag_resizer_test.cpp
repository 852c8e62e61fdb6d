#include "ui/widgets/drag_resizer.h"

#include "px/event.h"

#include <gtest/gtest.h>

namespace
{

// A control in a parent of 500 by 400, beside something whose size is 100, at least 20 and best 150.
class DragResizer : public testing::Test
{
protected:
    DragResizer()
    {
        parent->set_bounds({ 0, 0, 500, 400 });
        parent->add_child(child);
        child->set_bounds({ 100, 0, 500, 300 });
    }

    void press(control_side side, px_button_action_t action = px_button_action_t::single_click)
    {
        const px_mouse_button_event_t event = { .action = action };
        resizer = create_drag_resizer(child.get(), &size, 20, 150, side, &event);
    }

    drag_result move(double by, double speed = 0)
    {
        const px_event_t event = { .type = px_event_type::mouse_motion,
                                   .mouse_motion = { .x = by, .y = by, .velocity_x = speed } };
        return resizer->handle_event(&event);
    }

    const SP<control> parent = new control, child = new control;
    double size = 100;
    SP<drag_handler> resizer;
};

TEST_F(DragResizer, SnapsWhenSlowAndStaysWithinLimits)
{
    const struct
    {
        double by, speed, size;
        px_cursor_t cursor = px_cursor_resize_left_right;
    } steps[] = {
        { 10.7, 0, 110 },
        { 46, 200, 146 },
        { 46, 100, 150 },
        { 58, 900, 150 },
        { 59, 0, 159 },
        { 999, 0, 450, px_cursor_resize_left },
        { -999, 0, 20, px_cursor_resize_right },
    };
    press(control_side::left);
    for (const auto& step : steps)
    {
        parent->update_layout();
        EXPECT_EQ(move(step.by, step.speed), drag_result::handled);
        EXPECT_EQ(size, step.size) << step.by;
        EXPECT_EQ(resizer->calculate_cursor(), step.cursor) << step.by;
        EXPECT_TRUE(parent->is_layout_dirty());
    }
}

TEST_F(DragResizer, WhatLiesBelowShrinksAsThePointerGoesDown)
{
    press(control_side::bottom);
    move(30);
    EXPECT_EQ(size, 70);
    move(300);

    std::vector<tracking_rect> rects;
    calculate_tracking_rect(child.get(), &size, 20, control_side::bottom, 7, &rects);
    ASSERT_EQ(rects.size(), 1u);
    EXPECT_EQ(rects[0].area, rect({ 0, 297, 400, 303 }));
    EXPECT_EQ(rects[0].cursor, px_cursor_resize_up);
    EXPECT_EQ(rects[0].owner, parent.get());
}

TEST_F(DragResizer, DoubleClickResets)
{
    press(control_side::left, px_button_action_t::double_click);
    EXPECT_EQ(move(30), drag_result::finished);
    EXPECT_EQ(size, 150);
}

} // namespace
