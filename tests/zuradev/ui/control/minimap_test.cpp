#include "tests/support/minimap_fixture.h"
#include "zuradev/ui/control/text_geometry.h"

namespace
{

class Minimap : public desktop_test
{
protected:
    // 500 lines, so 1000 points in a minimap of 300.
    const std::string lines = std::string(499, '\n') + "end";

    static point in_map(const minimap_fixture& f, double y) { return { f.minimap->bounds().x1 + 5, y }; }
};

TEST_F(Minimap, SlidesInProportionToTheText)
{
    minimap_fixture f(lines);
    const double range = f.view->maximumContainedTranslation().y;
    for (const auto& [scroll, offset] : { std::pair(0.0, 0), { range / 2, 350 }, { range, 700 }, { range + 100, 700 } })
    {
        f.area->scroll_to({ 0, scroll }, false, true);
        EXPECT_EQ(f.minimap->view->renderTranslation().y, offset) << scroll;
    }
    f.reset("short");
    EXPECT_EQ(f.minimap->view->renderTranslation().y, 0);
}

TEST_F(Minimap, SlidesWhenTheTextOutOfSightShrinks)
{
    minimap_fixture f(lines);
    f.area->scroll_to({ 0, 100 * f.view->lineHeight() }, false, true);
    f.buffer->beginAction("");
    f.buffer->eraseCharacters({ 250, f.buffer->size() });
    f.buffer->endAction(false, false);
    f.shown.paint();
    const double range = f.view->maximumContainedTranslation().y;
    EXPECT_EQ(f.minimap->view->renderTranslation().y,
              std::floor((f.minimap->content_height() - 300) * f.view->translation().y / range));
}

TEST_F(Minimap, HasNoBoxOverAnEmptyDocument)
{
    minimap_fixture f("", "{'highlight_line': false}");
    const color background(f.view->style().background);
    const int edge = int(f.minimap->bounds().x2) - 3;
    EXPECT_EQ(f.shown.picture().at(edge, 2), background);
    f.shown.type("a");
    EXPECT_NE(f.shown.picture().at(edge, 2), background);
    f.shown.key("backspace");
    EXPECT_EQ(f.shown.picture().at(edge, 2), background);
}

TEST_F(Minimap, IsAsWideAsTheMiniatureOfTheTextBesideIt)
{
    minimap_fixture f(lines);
    const double zoom = f.view->lineHeight() / 2, width = f.minimap->bounds().width();
    EXPECT_NEAR(width, (400 - calc_gutter_width(f.view) - width) / zoom, 1.5);
    EXPECT_EQ(f.minimap->view->layout(), f.view->layout());

    f.set("{'font_size': 26}");
    EXPECT_NEAR(f.minimap->content_height(), 1000, 0.01);
    f.area->set_bounds({ 0, 0, 9000, 300 });
    EXPECT_EQ(f.minimap->calculate_size().preferred.x, 150);
}

TEST_F(Minimap, AClickOutsideTheBoxCentresThatLine)
{
    minimap_fixture f(lines);
    f.shown.click(in_map(f, 201));
    EXPECT_NEAR(f.point_of(100).y, 150, f.view->lineHeight());

    f.set("{'minimap_scroll_to_clicked_text': false}");
    f.shown.press(in_map(f, 200));
    const rect box = f.minimap->viewport_box();
    EXPECT_NEAR((box.y1 + box.y2) / 2, 200, 2);
    EXPECT_TRUE(f.shown->is_dragging());
}

TEST_F(Minimap, TheBoxFollowsADragUntilEscape)
{
    minimap_fixture f(lines);
    f.shown.press(in_map(f, 10));
    f.shown.move_mouse(in_map(f, 110));
    EXPECT_NEAR(f.minimap->viewport_box().y1, 100, 2);
    f.shown.move_mouse(in_map(f, 5000));
    EXPECT_EQ(f.view->renderTranslation().y, f.view->maximumTranslation().y);

    f.shown.key("escape");
    EXPECT_FALSE(f.shown->is_dragging());
    EXPECT_EQ(f.view->renderTranslation().y, 0);
}

} // namespace
