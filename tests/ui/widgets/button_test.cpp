#include "tests/support/control_window.h"
#include "tests/ui/widgets/sized_control.h"
#include "ui/widgets/icon_buttons.h"
#include "ui/widgets/label_control.h"

namespace
{

constexpr point inside{ 20, 20 }, outside{ 70, 20 };

class Button : public desktop_test
{
protected:
    void SetUp() override
    {
        desktop_test::SetUp();
        root->add_child(button);
        button->set_bounds({ 10, 10, 60, 30 });
        button->set_on_click([this] { clicks++; });
    }

    const SP<control> root = new control;
    button_control* const button = new button_control;
    int clicks = 0;
};

TEST_F(Button, CentresItsContent)
{
    button->add_child(new sized_control(point{ 20, 16 }));
    button->set_content_margin({ 8, 2, 8, 2 });
    button->set_min_size({ 60, 0 });
    EXPECT_EQ(button->calculate_size(), (control_size{ { 76, 20 }, { control_size::unbounded, 20 }, { 36, 20 } }));
    button->set_bounds({ 0, 0, 81, 20 });
    button->update_layout();
    EXPECT_EQ(button->first_child()->bounds(), (rect{ 30, 2, 50, 18 }));
}

TEST_F(Button, ClicksOnlyWhenReleasedOnIt)
{
    control_window shown(root);
    shown.move_mouse(inside);
    shown.press(inside);
    EXPECT_EQ(button->state_flags(), state_hover | state_pressed);
    shown.move_mouse(outside);
    EXPECT_EQ(button->state_flags(), state_pressed);
    shown.move_mouse(inside);
    shown.release(inside);
    EXPECT_EQ(button->state_flags(), state_hover);
    EXPECT_EQ(clicks, 1);

    shown.drag(inside, outside);
    shown.click(inside, px_button_t::right);
    shown.press(inside);
    shown.key("escape");
    shown.release(inside);
    EXPECT_EQ(clicks, 1);
    EXPECT_FALSE(button->state_flags() & state_pressed);
}

TEST_F(Button, MayRemoveItselfWhenClicked)
{
    unsigned heard = 0;
    button->set_on_click_with_modifiers([&](unsigned modifiers) {
        button->set_on_click(nullptr);
        root->remove_child(button);
        heard = modifiers;
    });
    control_window shown(root);
    shown.click(inside, px_button_t::left, 1, px_modifier_alt);
    shown.move_mouse(outside);
    EXPECT_TRUE(heard & px_modifier_alt);
}

TEST_F(Button, DoesNotClickOnceItIsRemoved)
{
    control_window shown(root);
    shown.press(inside);
    root->remove_child(button);
    shown.release(inside);
    EXPECT_EQ(clicks, 0);
}

TEST_F(Button, ToolTipNamesTheKeys)
{
    control_window shown(root);
    shown.bind_keys("[{'keys': ['alt+c'], 'command': 'bound'}]");
    const struct
    {
        const char *text, *command, *expected;
    } cases[] = { { "Case", "bound", "Case (Alt+C)" }, { "", "bound", "Alt+C" }, { "Case", "unbound", "Case" } };
    for (const auto& c : cases)
    {
        button->tool_tip_text = c.text;
        button->command_name = c.command;
        const SP<control> tip = button->get_tool_tip();
        EXPECT_EQ(static_cast<label_control*>(tip->first_child())->get_text(), c.expected);
    }
}

TEST_F(Button, IconsStandInARowAndToggleTheirFlags)
{
    observable<bool> flag(true);
    const auto panel = make_sp<icon_button_panel>();
    panel->add_toggle_button("icon_case", &flag, "Case", nullptr);
    const control* toggle = panel->first_child();
    EXPECT_EQ(toggle->state_flags(), state_selected | state_left | state_right);
    panel->add_button("icon_wrap", [this] { clicks++; });
    const control* plain = toggle->get_sibling();
    EXPECT_EQ(plain->state_flags(), state_right);

    static_cast<themed_control*>(toggle->first_child())->set_content_margin({ 0, 0, 22, 20 });
    static_cast<themed_control*>(plain->first_child())->set_content_margin({ 0, 0, 24, 21 });
    EXPECT_EQ(panel->calculate_size().max, (point{ 46, 21 }));

    control_window shown(panel);
    shown.click({ 21, 5 });
    shown.click({ 22, 5 });
    EXPECT_FALSE(flag.get());
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(toggle->state_flags(), state_left);
}

} // namespace
