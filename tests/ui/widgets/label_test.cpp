#include "tests/support/value_literal.h"
#include "tests/ui/theme/test_canvas.h"
#include "tests/ui/widgets/sized_control.h"
#include "ui/control/meta_class.h"
#include "ui/widgets/eliding_label_control.h"
#include "ui/widgets/fade.h"
#include "ui/widgets/label_control.h"

#include <gtest/gtest.h>

namespace
{

// Full blocks, which cover their whole line.
const std::string bar = "████████████████████";

void set(control* c, const char* name, const std::string& text)
{
    ASSERT_TRUE(c->get_class()->set_property(c, name, parsed(text))) << name;
}

TEST(Label, TellsItsParentOfEveryNewSize)
{
    start_main_loop();
    const auto parent = make_sp<sized_control>();
    const auto label = make_sp<label_control>("");
    parent->add_child(label);
    const point empty = label->calculate_size().preferred;
    EXPECT_TRUE(empty.x == 0 && empty.y > 8) << empty;

    label->set_text("Find What:");
    label->set_text("Find What:");
    const point plain = label->calculate_size().preferred;
    EXPECT_EQ(parent->reports, 1);

    const std::pair<point, point> shadows[] = { { { 0, 1 }, {} }, { { 2, 2 }, { 1, 1 } }, { { -1, -1 }, {} } };
    for (const auto& [offset, growth] : shadows)
    {
        label->set_shadow_offset(offset);
        EXPECT_EQ(label->calculate_size().max, plain + growth) << offset;
    }

    parent->reports = 0;
    set(label.get(), "font.size", "22");
    set(label.get(), "font.size", "22.0");
    EXPECT_EQ(parent->reports, 0);
    drain_main_queue();
    EXPECT_EQ(parent->reports, 1);
    EXPECT_GT(label->calculate_size().min.x, plain.x * 1.5);
}

TEST(FadingLabel, FadesOnlyWhereItIsCutOff)
{
    for (int scale : { 1, 2 })
    {
        const test_canvas canvas({ 300, 40 }, blue, scale);
        const auto label = make_sp<fading_label_control>(bar);
        set(label.get(), "fg", "[255, 0, 0]");
        label->calculate_bounds();
        canvas.draw(label.get());
        const int end = int(label->bounds().x2) * scale;
        EXPECT_EQ(canvas.brightest({ end - 4, 0, end, 12 }), 255);

        label->set_bounds({ 0, 20, 50, 34 });
        canvas.draw(label.get());
        const auto strength = [&](int x) {
            return canvas.brightest({ x * scale, 20 * scale, (x + 2) * scale, 34 * scale });
        };
        EXPECT_EQ(strength(40), 255);
        EXPECT_NEAR(strength(42), 155, 8);
        EXPECT_LT(strength(48), 30);
        EXPECT_GT(canvas.at(50 * scale - 1, 26 * scale).b, 240);
    }
}

TEST(FadingLabel, MayLiePartlyOutsideTheWindow)
{
    const test_canvas canvas({ 46, 6 }, black);
    const auto label = make_sp<fading_label_control>(bar);
    label->set_color(red);
    label->set_bounds({ 0, -4, 50, 400 });
    canvas.draw(label.get());
    EXPECT_NEAR(canvas.brightest({ 44, 0, 46, 6 }), 134, 8);
}

TEST(ElidingLabel, LosesItsMiddleOrFadesItsEnd)
{
    const auto label = make_sp<eliding_label_control>();
    label->set_text("some/rather/long/way/to/" + bar.substr(0, 9));
    label->set_bounds({ 0, 0, 60, 14 });
    label->set_fg(red);
    label->set_bg(blue);
    const test_canvas elided({ 60, 14 }, black), faded({ 60, 14 }, black);
    elided.draw(label.get());
    label->set_fade(true);
    faded.draw(label.get());

    const auto solid_columns = [](const test_canvas& canvas) {
        int count = 0;
        for (int x = 0; x < 60; x++)
            count += canvas.at(x, 2) == red && canvas.at(x, 6) == red && canvas.at(x, 11) == red;
        return count;
    };
    EXPECT_GT(solid_columns(elided), 12) << "the file's name stays";
    EXPECT_LT(solid_columns(faded), 3);
    EXPECT_EQ(faded.at(51, 0).b, 0);
    EXPECT_NEAR(faded.at(52, 0).b, 96, 1);
    EXPECT_GT(faded.at(59, 0).b, 240);
    EXPECT_EQ(label->calculate_size().min, point{});
}

TEST(Gradient, KeepsItsPlaceUnderTheClip)
{
    const test_canvas canvas({ 8, 2 }, black, 2);
    blend_horizontal_gradient(canvas.context(), { -4, -9, 99, 1 }, red, { 255, 0, 0, 0 }, 8);
    EXPECT_NEAR(canvas.at(0, 1).r, 127, 1);
    EXPECT_EQ(canvas.at(8, 1), black);
    EXPECT_EQ(canvas.at(0, 2), black);
}

} // namespace
