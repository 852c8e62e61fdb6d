#include "tests/support/text_control_fixture.h"
#include "zuradev/ui/control/fold_button_control.h"
#include "zuradev/ui/text/editing/undo_redo.h"

namespace
{

std::vector<fold_button_control*> buttons_of(const text_control_fixture& f)
{
    std::vector<fold_button_control*> found;
    for (const SP<control>& child : f.text->children())
        if (auto* button = dynamic_cast<fold_button_control*>(child.get()))
            found.push_back(button);
    std::ranges::sort(found, {}, [](control* button) { return button->bounds().y1; });
    return found;
}

void click_button(text_control_fixture& f, size_t index)
{
    const rect place = buttons_of(f).at(index)->window_space_bounds();
    f.shown.click({ (place.x1 + place.x2) / 2, (place.y1 + place.y2) / 2 });
}

std::string folds_of(const text_control_fixture& f)
{
    return marked_text{ f.buffer->str(), f.view->foldedRegions() }.str();
}

class FoldButtons : public desktop_test
{};

TEST_F(FoldButtons, FoldAndUnfoldTheirBlocks)
{
    text_control_fixture f("a\n\tb\n\tc\nd\n\te\n\tf");
    EXPECT_THAT(buttons_of(f), testing::IsEmpty());
    f.shown.move_mouse({ 5, 5 });
    ASSERT_THAT(buttons_of(f), testing::SizeIs(2));

    click_button(f, 1);
    EXPECT_EQ(folds_of(f), "a\n\tb\n\tc\nd«\n\te\n\tf»") << "with the last character of the text";
    click_button(f, 0);
    EXPECT_EQ(folds_of(f), "a«\n\tb\n\tc»\nd«\n\te\n\tf»");
    click_button(f, 1);
    EXPECT_EQ(folds_of(f), "a«\n\tb\n\tc»\nd\n\te\n\tf");
    EXPECT_EQ(f.view->selectionSet(), SelectionSet({ 0, 0 }));
}

TEST_F(FoldButtons, TakeTheCaretOutOfTheirBlocksAndUndoBringsItBackIntoSight)
{
    text_control_fixture f("a\n\tb|\n\tc\nd");
    f.shown.move_mouse({ 5, 5 });
    click_button(f, 0);
    EXPECT_EQ(f.marked(), "a|\n\tb\n\tc\nd");
    f.buffer->softUndo(); // as from another view of the document, which shows only its own carets
    EXPECT_EQ(f.marked(), "a\n\tb|\n\tc\nd");
    EXPECT_EQ(folds_of(f), "a\n\tb\n\tc\nd");
}

TEST_F(FoldButtons, KeepTheirBlocksFoldedWhenUndoOnlyPassesThem)
{
    text_control_fixture f("x|\n\tb\n\tc\nd");
    f.shown.type("y");
    f.shown.click(f.point_of(5));
    ASSERT_EQ(f.marked(), "xy\n\tb|\n\tc\nd");
    f.shown.move_mouse({ 5, 5 });
    click_button(f, 0);
    undo(f.view);
    EXPECT_EQ(f.marked(), "x|\n\tb\n\tc\nd");
    EXPECT_EQ(folds_of(f), "x«\n\tb\n\tc»\nd");
    redo(f.view);
    EXPECT_EQ(f.marked(), "xy|\n\tb\n\tc\nd");
    EXPECT_EQ(folds_of(f), "xy«\n\tb\n\tc»\nd");
}

TEST_F(FoldButtons, GoWithThePointerUnlessTheSettingsSayOtherwise)
{
    text_control_fixture f("a\n\tb\n\tc\n");
    f.shown.move_mouse({ 5, 5 });
    EXPECT_EQ(buttons_of(f).at(0)->get_opacity(), 1);
    f.shown.move_mouse({ 200, 5 });
    ASSERT_TRUE(f.shown.finish_animations());
    EXPECT_EQ(buttons_of(f).at(0)->get_opacity(), 0);

    f.set("{'fade_fold_buttons': false}");
    EXPECT_EQ(buttons_of(f).at(0)->get_opacity(), 1);
    f.set("{'gutter': false}");
    EXPECT_THAT(buttons_of(f), testing::IsEmpty());
}

TEST(FoldButtonFade, WaitsForAFastPointerAndFadesOut)
{
    fold_button_fade fade;
    fade.pointer_over_gutter(500, 1);
    EXPECT_EQ(fade.advance(1.02), 0);
    fade.pointer_elsewhere(1.03);
    EXPECT_TRUE(fade.is_hidden());

    fade.pointer_over_gutter(500, 2);
    fade.pointer_over_gutter(500, 2.03);
    EXPECT_EQ(fade.advance(2.05), 0) << "every fast move starts the wait again";
    EXPECT_EQ(fade.advance(2.07), 1);

    fade.pointer_elsewhere(3);
    EXPECT_NEAR(fade.advance(3.09), 0.5, 0.001);
    EXPECT_EQ(fade.advance(3.2), 0);
    EXPECT_TRUE(fade.is_hidden());
}

} // namespace
