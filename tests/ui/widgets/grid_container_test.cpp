#include "ui/widgets/grid_container.h"

#include "tests/ui/widgets/sized_control.h"

#include <gtest/gtest.h>

namespace
{

control* add(const SP<grid_container>& grid, control* child, int row, int column, unsigned flags = 0)
{
    grid->add_managed_child(child, row, column, flags);
    return child;
}

void lay_out(const SP<grid_container>& grid, point size)
{
    grid->set_bounds({ 0, 0, size.x, size.y });
    grid->update_layout();
}

TEST(Grid, GivesSpareRoomToWhatHasWeight)
{
    const auto grid = make_sp<grid_container>(1, 2);
    grid->column_weights[1] = 1;
    const control* label = add(grid, new sized_control(point{ 60, 16 }), 0, 0);
    control* field = add(grid, new sized_control(control_size{ .min = { 20, 22 }, .preferred = { 300, 22 } }), 0, 1);
    EXPECT_EQ(grid->calculate_size(), (control_size{ .min = { 92, 30 }, .preferred = { 372, 30 } }));

    lay_out(grid, { 500, 50 });
    EXPECT_EQ(label->bounds(), (rect{ 4, 7, 64, 23 }));
    EXPECT_EQ(field->bounds(), (rect{ 68, 4, 496, 26 }));

    static_cast<sized_control*>(field)->size.min.y = 40;
    report_size_change(field);
    grid->update_layout();
    EXPECT_EQ(label->bounds().y1, 16);

    lay_out(grid, { 10, 10 });
    EXPECT_EQ(field->bounds(), (rect{ 68, 4, 88, 44 })) << "never below its minimum";
}

TEST(Grid, LeavesOutWhatHasNoWeightWhereTheRestNeedsTheRoom)
{
    const auto grid = make_sp<grid_container>(1, 4);
    grid->column_weights[1] = 1;
    grid->least_weighted_width = 50;
    const control* caption = add(grid, new sized_control(point{ 30, 20 }), 0, 0);
    const control* field = add(grid, new sized_control(control_size{ .min = { 10, 20 } }), 0, 1);
    const control* button = add(grid, new sized_control(point{ 40, 20 }), 0, 2);
    const control* last = add(grid, new sized_control(point{ 20, 20 }), 0, 3);
    const struct
    {
        double width;
        double x1, x2; // of the field
        std::vector<bool> shown;
    } cases[] = {
        { 160, 38, 88, { true, true, true } },   { 159, 38, 111, { true, true, false } },
        { 100, 38, 96, { true, false, false } }, { 91, 4, 87, { false, false, false } },
        { 20, 4, 16, { false, false, false } },
    };
    for (const auto& c : cases)
    {
        lay_out(grid, { c.width, 28 });
        EXPECT_EQ(field->bounds(), (rect{ c.x1, 4, c.x2, 24 })) << c.width;
        EXPECT_EQ((std::vector<bool>{ !caption->bounds().empty(), !button->bounds().empty(), !last->bounds().empty() }),
                  c.shown)
            << c.width;
    }
}

TEST(Grid, SharesOutWholePoints)
{
    const auto grid = make_sp<grid_container>(2, 1);
    grid->row_weights = { 1, 2 };
    const control* first = add(grid, new control, 0, 0);
    const control* second = add(grid, new sized_control(control_size{ .preferred = { 0, 20 } }), 1, 0);
    EXPECT_EQ(grid->calculate_size().preferred.y, 12 + 30);
    lay_out(grid, { 8, 12 + 10 });
    EXPECT_EQ(first->bounds(), (rect{ 4, 4, 4, 8 }));
    EXPECT_EQ(second->bounds(), (rect{ 4, 12, 4, 18 }));
}

TEST(Grid, AlignsWhatIsSmallerThanItsCell)
{
    const std::pair<unsigned, point> cases[] = {
        { 0, { 20, 20 } },
        { align_left | align_bottom, { 4, 37 } },
        { align_right | align_top, { 37, 4 } },
        { align_left | align_right | align_top | align_bottom, { 4, 4 } },
    };
    for (const auto& [flags, origin] : cases)
    {
        const auto grid = make_sp<grid_container>(1, 1);
        grid->row_weights = grid->column_weights = { 1 };
        const control* child = add(grid, new sized_control(point{ 10, 10 }), 0, 0, flags);
        lay_out(grid, { 51, 51 });
        EXPECT_EQ(child->bounds(), (rect{ origin.x, origin.y, origin.x + 10, origin.y + 10 })) << flags;
    }
}

TEST(Grid, ForgetsChildrenHoweverTheyLeave)
{
    const auto grid = make_sp<grid_container>(1, 2);
    control* first = add(grid, new sized_control(point{ 10, 10 }), 0, 0);
    control* second = add(grid, new sized_control(point{ 20, 10 }), 0, 1);
    const control* outside = add(grid, new control, 5, 5);
    grid->remove_managed_child(first);
    EXPECT_EQ(grid->get_managed_child(0, 1), second);
    grid->remove_child(second);
    EXPECT_EQ(grid->get_managed_child(0, 1), nullptr);
    lay_out(grid, { 50, 50 });
    EXPECT_EQ(outside->bounds(), (rect{ 8, 4, 8, 4 }));
}

} // namespace
