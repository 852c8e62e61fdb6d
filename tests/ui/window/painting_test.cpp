#include "px/render_context.h"
#include "tests/support/control_window.h"
#include "tests/support/random_input.h"

namespace
{

// Fills itself, and notes what it was asked for.
struct patch : control
{
    patch(rect area, color ink) : ink(ink) { set_bounds(area); }

    void draw(px_render_context* context, rect area) override
    {
        drawn.push_back(area);
        context->draw_rect(local_bounds(), ink);
    }

    patch* add(rect area, color child_ink)
    {
        auto* child = new patch(area, child_ink);
        add_child(child);
        return child;
    }

    color ink;
    std::vector<rect> drawn;
};

constexpr color paper{ 250, 250, 250, 255 }, red{ 255, 0, 0, 255 }, blue{ 0, 0, 255, 255 };

struct Painting : desktop_test, testing::WithParamInterface<uint32_t>
{
    const SP<patch> root = make_sp<patch>(rect{}, paper);
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Canvases, Painting, testing::Values(0, px_window_opengl),
                         [](const auto& info) { return info.param ? "OpenGL" : "Cairo"; });

TEST_P(Painting, GoesFromBackToFrontWithinTheParent)
{
    patch* front = root->add({ 10, 10, 30, 30 }, red);
    root->add({ 20, 20, 50, 50 }, blue)->add({ 20, 20, 90, 90 }, red);
    control_window shown(root, { 100, 100 }, nullptr, GetParam());
    const screen_picture picture = shown.picture();
    EXPECT_EQ(picture.at(25, 25), red);
    EXPECT_EQ(picture.at(35, 35), blue);
    EXPECT_EQ(picture.at(45, 45), red);
    EXPECT_EQ(picture.ink_bounds(paper), (recti{ 10, 10, 50, 50 }));

    front->set_z_order(1);
    EXPECT_EQ(shown.picture().at(25, 25), blue);
}

TEST_P(Painting, DistantChangesCostOnlyThemselves)
{
    patch* line = root->add({ 0, 0, 600, 20 }, red);
    patch* between = root->add({ 0, 20, 600, 380 }, blue);
    patch* status = root->add({ 0, 380, 600, 400 }, red);
    control_window shown(root, { 600, 400 }, nullptr, GetParam());

    // GTK paints a new window a few times for reasons of its own.
    int attempts = 0;
    do
    {
        root->drawn = between->drawn = status->drawn = {};
        line->mark_dirty();
        status->mark_dirty({ 500.5, 2.5, 510.2, 12.2 });
        status->mark_dirty({ 5, 5, 5, 9 });
        shown.picture();
    } while (!between->drawn.empty() && ++attempts < 20);

    EXPECT_THAT(between->drawn, testing::IsEmpty());
    EXPECT_THAT(status->drawn, testing::ElementsAre(rect{ 500, 2, 511, 13 }));
    EXPECT_THAT(root->drawn, testing::UnorderedElementsAre(rect{ 0, 0, 600, 20 }, rect{ 500, 382, 511, 393 }));
}

TEST_P(Painting, WhatChangedComesOutLikeAWholeRepaint)
{
    random_input random;
    const auto any_color = [&] {
        return color{ uint8_t(random.below(256)), uint8_t(random.below(256)), 90,
                      uint8_t(random.one_in(2) ? 255 : 128) };
    };
    // Some are long and thin, so that the areas of a frame cross; some stick out of their parent.
    const auto any_place = [&](const control& parent) {
        const double x = double(random.below(size_t(parent.bounds().width()))) - 5;
        const double y = double(random.below(size_t(parent.bounds().height()))) - 5;
        const auto extent = [&] { return double(2 + random.below(random.one_in(4) ? 500 : 40)); };
        return rect{ x, y, x + extent(), y + extent() };
    };

    for (int scale : { 1, 2 })
    {
        const scoped_scale density(scale);
        control_window shown(root, { 600, 400 }, nullptr, GetParam());
        std::vector<SP<patch>> patches;
        for (int i = 0; i < 60; i++)
        {
            patch* parent = i < 30 ? root.get() : random.pick(patches).get();
            patches.push_back(parent->add(any_place(*parent), any_color()));
        }
        shown.picture();

        for (int frame = 0; frame < 8; frame++)
        {
            for (size_t changes = 1 + random.below(24); changes > 0; changes--)
            {
                const SP<patch> p = random.pick(patches);
                if (!p->parent())
                    root->add_child(p);
                else if (random.one_in(8))
                    p->parent()->remove_child(p.get());
                else if (random.one_in(4))
                    p->set_z_order(int(random.below(3)));
                else if (random.one_in(2))
                    p->set_bounds(any_place(*p->parent()));
                else
                    p->ink = any_color(), p->mark_dirty();
            }
            const screen_picture partial = shown.picture();
            ASSERT_TRUE(partial == shown.repainted_picture()) << "frame " << frame << " at scale " << scale;
        }
    }
}
