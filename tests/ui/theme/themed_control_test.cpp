#include "ui/theme/themed_control.h"

#include "tests/ui/theme/test_canvas.h"
#include "ui/theme/themed_container_control.h"
#include "ui/widgets/label_control.h"
#include "ui/widgets/tool_tip.h"

#include <gtest/gtest.h>

namespace
{

SP<themed_control> make_box(rect bounds, color tint, float opacity = 1)
{
    start_main_loop();
    const auto c = make_sp<themed_control>();
    c->set_bounds(bounds);
    c->get_mutable_layer(0).set_tint(tint);
    c->get_mutable_layer(0).set_opacity(opacity);
    return c;
}

// One row of pixels, with a letter for each of the plain colours.
std::string row(const test_canvas& canvas, int y, int width)
{
    std::string letters;
    for (int x = 0; x < width; x++)
    {
        const color c = canvas.at(x, y);
        letters += c == red ? 'r' : c == blue ? 'b' : c == black ? '.' : '?';
    }
    return letters;
}

TEST(TextureBox, KeepsItsBordersAndStretchesTheRest)
{
    const test_canvas frame({ 6, 6 }, red);
    frame.context()->draw_rect({ 2, 2, 4, 4 }, blue);
    const struct
    {
        rect bounds;
        bool draw_center;
        int scale;
        const char* middle_row;
    } cases[] = {
        { { 1, 0, 11, 9 }, true, 1, ".rrbbbbbbrr." },      { { 1, 0, 11, 9 }, false, 1, ".rr......rr." },
        { { 1, 0, 6, 9 }, true, 2, "..rrrrbbrrrr" },       { { 1, 0, 5, 9 }, true, 1, ".rrrr......." },
        { { 1, 0, 4, 9 }, true, 1, "............" },       // narrower than its borders
        { { -900, 0, 11, 900 }, true, 1, "bbbbbbbbbrr." }, // mostly outside
        { { 1.5, 0, 10.5, 9 }, true, 1, ".???bbbb???." },  // the cells meet between pixels
    };
    for (const auto& c : cases)
    {
        const auto box = make_box(c.bounds, white);
        texture_box& layer = box->get_mutable_layer(0);
        layer.set_texture(frame.texture());
        layer.set_inner_margin({ 2, 2, 2, 2 });
        layer.set_draw_center(c.draw_center);
        const test_canvas canvas({ 12, 9 }, black, c.scale);
        canvas.draw(box.get());
        std::string seen = row(canvas, 4 * c.scale, 12);
        for (size_t x = 0; x < seen.size(); x++)
            if (c.middle_row[x] == '?' && seen[x] != '.')
                seen[x] = '?';
        EXPECT_EQ(seen, c.middle_row);
    }
}

TEST(TextureBox, StretchesSmoothlyAndAlikeUnderAnyClip)
{
    const test_canvas ramp({ 2, 3 }, black);
    ramp.context()->draw_rect({ 1, 0, 2, 3 }, red);
    const auto box = make_box({ 0, 0, 40, 7 }, white, 0.8f);
    box->get_mutable_layer(0).set_texture(ramp.texture());
    const test_canvas whole({ 40, 7 }, blue), part({ 40, 7 }, blue);
    whole.draw(box.get());
    part.context()->restrict_clip_rect({ 17, 2, 33, 5 });
    part.draw(box.get());

    for (int x = 0; x < 40; x++)
    {
        EXPECT_NEAR(whole.at(x, 6).r, 204 * std::clamp((x + 0.5 - 10) / 20, 0.0, 1.0), 2) << x;
        EXPECT_EQ(whole.at(x, 0).b, 51);
        EXPECT_EQ(part.at(x, 3), x >= 17 && x < 33 ? whole.at(x, 3) : blue) << x;
    }
}

TEST(TextureBox, Tiles)
{
    const test_canvas stripes({ 2, 1 }, red);
    stripes.context()->draw_rect({ 1, 0, 2, 1 }, blue);
    const auto box = make_box({ 1, 0, 6, 2 }, white);
    box->get_mutable_layer(0).set_texture(stripes.texture());
    box->get_mutable_layer(0).set_repeat(true);
    const test_canvas canvas({ 7, 2 }, black);
    canvas.draw(box.get());
    EXPECT_EQ(row(canvas, 1, 7), ".brbrb.");
}

TEST(ThemedControl, OpacitiesMultiplyAndLaterLayersLieInFront)
{
    const auto box = make_box({ 0, 0, 4, 4 }, red, 0.8f);
    box->get_mutable_layer(3).set_tint(blue);
    box->get_mutable_layer(3).set_opacity(1);
    box->get_mutable_layer(3).set_inner_margin({ 1, 0, 0, 0 });
    box->get_mutable_layer(3).set_draw_center(false);
    const test_canvas solid({ 4, 4 }, black), faded({ 4, 4 }, black);
    solid.draw(box.get());
    EXPECT_EQ(solid.at(0, 2), blue);
    box->set_opacity(0.5);
    faded.draw(box.get());
    EXPECT_NEAR(faded.at(2, 2).r, 102, 1);
}

TEST(ThemedControl, TintSetsOneFileStateAndIsMixedIntoItsLayer)
{
    const auto c = make_box({}, white);
    c->add_state(state_selected, false);
    const std::pair<color, uint64_t> cases[] = {
        { { 10, 10, 10, 255 }, state_file_dark },
        { { 0, 60, 0, 255 }, state_file_medium_dark },
        { { 0, 0, 140, 255 }, state_file_medium },
        { red, state_file_light },
    };
    for (const auto& [tint, state] : cases)
    {
        c->set_tint(tint);
        EXPECT_EQ(c->state_flags(), state | state_selected) << tint;
    }
    c->set_tint_index(4);
    c->set_tint_index(1);
    EXPECT_EQ(c->get_layer(1).get_tint(), red);
    c->set_tint_modifier({ 0, 0, 255, 128 });
    EXPECT_EQ(c->get_layer(1).get_tint(), (color{ 126, 0, 128, 255 }));
    EXPECT_EQ(c->get_layer(0).get_tint(), white);
}

TEST(ThemedControl, ThePointerFallsThroughWhatIsTransparent)
{
    const auto c = make_box({ 5, 5, 15, 15 }, { 0, 0, 0, 127 });
    EXPECT_TRUE(c->hit_test({ 1, 1 }));
    c->set_hit_test_level(0.5);
    EXPECT_FALSE(c->hit_test({ 1, 1 }));

    c->get_mutable_layer(0).set_tint({ 0, 0, 0, 128 });
    c->get_mutable_layer(0).set_inner_margin({ 2, 2, 2, 2 });
    c->get_mutable_layer(0).set_draw_center(false);
    c->set_blur(true);
    c->update_layout();
    EXPECT_TRUE(c->hit_test({ 9.5, 5 }));
    EXPECT_FALSE(c->hit_test({ 5, 5 }));
    EXPECT_FALSE(c->hit_test({ 10, 5 }));

    for (double side : { 0.0, 1e9 })
    {
        c->set_bounds({ 0, 0, side, side });
        EXPECT_FALSE(c->hit_test({ 0, 0 }));
    }
}

TEST(ThemedControl, BlursBehindWhatIsAtLeastHalfOpaque)
{
    for (int scale : { 1, 2 })
        for (uint8_t alpha : { 126, 127 })
        {
            const test_canvas canvas({ 8, 8 }, black, scale);
            canvas.context()->draw_rect({ 4, 0, 8, 8 }, red);
            const auto c = make_box({ -3, -3, 30, 6 }, { 0, 0, 0, alpha });
            c->set_blur(true);
            canvas.draw(c.get());
            EXPECT_NEAR(canvas.at(4 * scale - 1, 2).r, alpha == 127 ? 35 : 0, 1);
            EXPECT_NEAR(canvas.at(8 * scale - 1, 0).r, 128, 1);
            EXPECT_EQ(canvas.at(4 * scale, 6 * scale), red);
        }
}

TEST(ToolTip, IsAFrameAroundALabel)
{
    start_main_loop();
    EXPECT_EQ(make_tool_tip(""), nullptr);
    const SP<control> tip = make_tool_tip("Wrap");
    static_cast<themed_control*>(tip.get())->set_content_margin({ 1, 2, 3, 4 });
    const point text = tip->first_child()->calculate_size().preferred;
    EXPECT_EQ(tip->calculate_size().preferred, (text + point{ 4, 6 }));
    tip->set_bounds({ 10, 10, 60, 40 });
    tip->update_layout();
    EXPECT_EQ(tip->first_child()->bounds(), (rect{ 1, 2, 47, 26 }));
}

} // namespace
