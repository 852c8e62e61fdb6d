#include "ui/widgets/scroll_area_control.h"

#include "px/system_services.h"
#include "tests/support/control_window.h"
#include "tests/support/value_literal.h"
#include "tests/ui/widgets/sized_control.h"
#include "ui/settings/settings.h"
#include "ui/theme/theme.h"
#include "ui/widgets/scroll_bar_control.h"

namespace
{

// An area of 210 by 210, whose bars are 10 thick.
class ScrollArea : public desktop_test
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        look.load_from_value(parsed(R"([{'class': 'puck_control', 'content_margin': [5, 10]},
            {'class': 'puck_control', 'attributes': ['horizontal'], 'content_margin': [10, 5]}])"),
                             nullptr);
        shown.emplace(root, point{ 300, 300 }, &look);
    }

    void TearDown() override
    {
        shown.reset();
        desktop_test::TearDown();
    }

    void show(point content_size)
    {
        root->remove_child(area);
        content = new scrolled_control(content_size);
        area = new scroll_area_control(content, content.get());
        root->add_child(area);
        area->set_bounds({ 0, 0, 210, 210 });
        root->update_layout();
    }

    // Null while it is not shown.
    scroll_bar_control* bar(uint64_t orientation = 0) const
    {
        for (const SP<control>& child : area->children())
            if (auto* b = dynamic_cast<scroll_bar_control*>(child.get());
                b && (b->state_flags() & state_horizontal) == orientation)
                return b;
        return nullptr;
    }

    point position() const { return area->get_position(true); }
    point heading() const { return area->get_position(false); }

    bool send_scroll(px_scroll_event_t scroll)
    {
        scroll.x = scroll.y = 50;
        return shown->send({ .type = px_event_type::scroll, .scroll = scroll });
    }

    theme look;
    const SP<control> root = new control;
    std::optional<control_window> shown;
    SP<scrolled_control> content;
    scroll_area_control* area = nullptr;
};

TEST_F(ScrollArea, ShowsTheBarsThatAreNeeded)
{
    const struct
    {
        point content;
        bool overlay, always;
        point view;
        rect vertical, horizontal;
    } cases[] = {
        { { 210, 210 }, false, false, { 210, 210 }, {}, {} },
        { { 200, 211 }, false, false, { 200, 210 }, { 200, 0, 210, 210 }, {} },
        { { 201, 211 }, false, false, { 200, 200 }, { 200, 0, 210, 200 }, { 0, 200, 200, 210 } },
        { { 211, 200 }, false, false, { 210, 200 }, {}, { 0, 200, 210, 210 } },
        { { 210, 211 }, true, false, { 210, 210 }, { 200, 1, 210, 210 }, {} },
        { { 0, 0 }, false, true, { 200, 210 }, { 200, 0, 210, 210 }, {} },
        { { 0, 0 }, true, true, { 210, 210 }, {}, {} },
    };
    for (const auto& c : cases)
    {
        show(c.content);
        area->always_show_vertical_bar = c.always;
        area->set_overlay(c.overlay);
        area->mark_layout_dirty();
        root->update_layout();
        SCOPED_TRACE(c.content);
        EXPECT_EQ(content->visible, (rect{ 0, 0, c.view.x, c.view.y }));
        EXPECT_EQ(bar() ? bar()->bounds() : rect{}, c.vertical);
        EXPECT_EQ(bar(state_horizontal) ? bar(state_horizontal)->bounds() : rect{}, c.horizontal);
        EXPECT_EQ(area->get_vertical_scrollbar_width(), c.vertical.width());
        EXPECT_EQ(area->force_get_vertical_scrollbar_width(), 10);
    }
}

TEST_F(ScrollArea, HeadersStandBetweenTheViewAndTheBars)
{
    using enum scroll_area_control::control_side;
    show({ 900, 900 });
    const std::pair<scroll_area_control::control_side, rect> places[] = {
        { left, { 0, 0, 20, 200 } },
        { top, { 20, 0, 200, 30 } },
        { right, { 180, 30, 200, 200 } },
        { bottom, { 20, 170, 180, 200 } },
    };
    std::vector<SP<control>> headers;
    for (const auto& place : places)
        area->set_header_control(place.first, headers.emplace_back(new sized_control(point{ 20, 30 })));
    root->update_layout();
    for (size_t i = 0; i < headers.size(); i++)
        EXPECT_EQ(headers[i]->bounds(), places[i].second);
    EXPECT_EQ(content->parent()->bounds(), (rect{ 20, 30, 180, 170 }));

    area->set_header_control(right, nullptr);
    root->update_layout();
    EXPECT_EQ(area->get_view_size().x, 180);
    EXPECT_EQ(headers[2]->parent(), nullptr);
}

TEST_F(ScrollArea, ClampsAndReveals)
{
    show({ 1000, 1000 });
    area->scroll_to({ -5, 1e30 }, false, true);
    EXPECT_EQ(content->visible, (rect{ 0, 800, 200, 1000 }));
    area->scroll_to({ NAN, 0 }, false, false);
    EXPECT_EQ(position(), (point{ 0, 800 }));
    content->scrolls_sideways = false;
    EXPECT_EQ(area->clamp_scroll_position({ 50, 7.9 }), (point{ 0, 7 }));

    const struct
    {
        double top, bottom, expected;
    } cases[] = { { 350, 400, 300 }, { 100, 120, 100 }, { 590, 600, 400 }, { 400, 900, 400 }, { 300, 900, 300 } };
    for (const auto& c : cases)
    {
        area->scroll_to({ 0, 300 }, false, true);
        area->reveal(rect{ 0, c.top, 0, c.bottom }, false);
        EXPECT_EQ(position().y, c.expected) << c.top;
    }
}

TEST_F(ScrollArea, KeepsItsPlaceWhileTheContentChanges)
{
    const struct
    {
        double from, above, below;
        bool sticks;
        double expected;
    } cases[] = {
        { 0, 50, 0, true, 0 },      { 0, 50, 0, false, 50 },     { 300, 50, 70, true, 350 }, { 790, 0, 70, true, 860 },
        { 790, 0, 70, false, 790 }, { 700, 0, -500, true, 290 }, { 790, 0, -950, true, 0 },
    };
    for (const auto& c : cases)
    {
        show({ 100, 1000 });
        area->stick_to_top = area->stick_to_bottom = c.sticks;
        area->scroll_to({ 0, c.from }, false, true);
        content->grow(c.above, c.below);
        root->update_layout();
        EXPECT_EQ(content->visible.y1, c.expected) << c.from << " " << c.above << " " << c.below;
    }
}

TEST_F(ScrollArea, FollowsTheEndFromTheFirstLineOn)
{
    show({ 100, 20 });
    area->stick_to_top = false;
    for (const double top : { 0, 410, 910 })
    {
        content->grow(0, top == 0 ? 100 : 500);
        root->update_layout();
        EXPECT_EQ(content->visible.y1, top);
    }
    content->size.preferred.x = 1000; // the bar for that takes 10 from the view
    content->grow(0, 0);
    root->update_layout();
    EXPECT_EQ(content->visible.y2, 1120);
}

TEST_F(ScrollArea, WheelsGlideAndTouchpadsMoveAtOnce)
{
    show({ 1000, 1000 });
    shown->scroll({ 50, 50 }, { 0, 1 });
    shown->scroll({ 50, 50 }, { 0, 1 });
    shown->scroll({ 50, 50 }, { 0, 2 }, px_modifier_shift);
    EXPECT_EQ(heading(), (point{ 6, 60 }));
    EXPECT_TRUE(area->find_animation("scrolly"));
    ASSERT_TRUE(shown->finish_animations());
    EXPECT_EQ(content->visible, (rect{ 6, 60, 206, 260 }));
    EXPECT_EQ(content->destination, content->visible);

    EXPECT_FALSE(shown->scroll({ 50, 50 }, { 0, 1 }, px_modifier_control));
    EXPECT_TRUE(send_scroll({ .pixel_dy = 7 }));
    EXPECT_EQ(position(), (point{ 6, 67 }));
}

TEST_F(ScrollArea, PuckIsDraggedAndEscapePutsItBack)
{
    show({ 100, 840 }); // 4 points of content for each of the puck's
    shown->press({ 205, 10 });
    shown->move_mouse({ 20, 35 });
    EXPECT_EQ(position().y, 100);
    shown->move_mouse({ 205, 290 });
    EXPECT_EQ(position().y, 630);
    shown->key("escape");
    EXPECT_EQ(heading().y, 0);
    EXPECT_FALSE((*shown)->is_dragging());
}

TEST_F(ScrollArea, TrackPagesOrJumps)
{
    const uint32_t paging = px_scroll_by_pages() ? 0 : px_modifier_alt;
    const struct
    {
        double from, y;
        uint32_t modifiers;
        double expected;
    } cases[] = { { 0, 120, paging, 210 }, { 30, 2, paging, 0 }, { 0, 120, paging ^ px_modifier_alt, 375 } };
    show({ 100, 840 });
    for (const auto& c : cases)
    {
        area->scroll_to({ 0, c.from }, false, true);
        shown->click({ 205, c.y }, px_button_t::left, 1, c.modifiers);
        EXPECT_EQ(heading().y, c.expected);
    }
}

TEST_F(ScrollArea, OverlayBarsComeWithAScrollAndGo)
{
    show({ 100, 840 });
    area->set_overlay(true);
    root->update_layout();
    EXPECT_EQ(bar()->puck()->get_opacity(), 0);
    for (const double y : { 10, 150 })
        EXPECT_FALSE(shown->click({ 205, y })) << "a hidden bar takes no click";
    EXPECT_EQ(heading().y, 0);

    shown->move_mouse({ 50, 50 });
    send_scroll({ .pixel_dy = 7, .phase = px_scroll_phase::began });
    EXPECT_EQ(bar()->puck()->get_opacity(), 1);
    EXPECT_EQ(bar()->get_opacity(), 0);
    shown->move_mouse({ 205, 150 });
    EXPECT_EQ(bar()->get_opacity(), 1);

    shown->move_mouse({ 50, 50 });
    send_scroll({ .phase = px_scroll_phase::ended });
    ASSERT_TRUE(shown->finish_animations());
    EXPECT_EQ(bar()->puck()->get_opacity(), 0);
}

TEST_F(ScrollArea, MayEndDuringADragOrAGlide)
{
    show({ 100, 840 });
    shown->move_mouse({ 205, 10 });
    shown->press({ 205, 10 });
    area->scroll_by({ 0, 300 }, true);
    root->remove_child(std::exchange(area, nullptr));
    shown->move_mouse({ 205, 100 });
    shown->release({ 205, 100 });
    shown->move_mouse({ 250, 250 });
    EXPECT_TRUE(shown->finish_animations());
    EXPECT_EQ(content->area, nullptr);
}

} // namespace
