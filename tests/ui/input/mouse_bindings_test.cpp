#include "tests/support/log_capture.h"
#include "tests/support/value_literal.h"
#include "ui/input/pointer_automata.h"

#include <gmock/gmock.h>

using enum px_button_t;
using testing::ElementsAre;

namespace
{

struct MouseBindings : testing::Test
{
    MouseBindings() { automata.set_binding_map(&map); }

    void load(const std::string& entries) { map.load_from_value(parsed('[' + entries + ']')); }

    // 0 clicks is the release.
    std::string button(px_button_t which, int clicks, uint32_t modifiers = 0)
    {
        const px_event_t event{ .type = px_event_type::mouse_button,
                                .mouse_button = { 3, 4, which, px_button_action_t(clicks), modifiers } };
        return automata.push(&event).value_or(pointer_command()).command;
    }

    std::string name_of(const std::string& command) { return command.substr(0, command.find(' ')); }

    std::string scroll(float dx, float dy)
    {
        const px_event_t event{ .type = px_event_type::scroll, .scroll = { .line_dx = dx, .line_dy = dy } };
        const auto bound = automata.push(&event);
        return bound ? std::to_string(bound->count) + bound->command : "";
    }

    pointer_binding_map map;
    pointer_automata automata;
};

} // namespace

TEST_F(MouseBindings, FitByButtonCountAndModifiers)
{
    load("{'button': 'button1', 'press_command': 'any'}, {'button': 'button1', 'count': 2.5, 'press_command': 'twice'},"
         "{'button': 'button1', 'count': 1, 'modifiers': ['ctrl', 'button2'], 'press_command': 'chord'},"
         "{'button': 'button6', 'press_command': 'side'}");
    const uint32_t chord = px_modifier_control | px_modifier_of(right);
    const struct
    {
        px_button_t button;
        int clicks;
        uint32_t modifiers;
        const char* expected;
    } cases[] = {
        { left, 1, px_modifier_of(left), "any" },
        { left, 2, 0, "twice" },
        { left, 3, 0, "any" },
        { left, 1, chord, "chord" },
        { left, 2, chord, "" },
        { left, 1, px_modifier_control, "" },
        { px_button_t(6), 1, 0, "side" },
        { px_button_t(6), 1, px_modifier_shift, "" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(name_of(button(c.button, c.clicks, c.modifiers)), c.expected) << c.clicks << ' ' << c.modifiers;
}

TEST_F(MouseBindings, AReleaseRunsOnlyAfterItsOwnPress)
{
    load("{'button': 'button2', 'count': 2, 'press_command': 'down', 'press_args': {'x': 1}, 'command': 'up'}");
    EXPECT_EQ(button(right, 2), R"(down {"event": {"button": 2, "x": 3.0, "y": 4.0}, "x": 1})");
    EXPECT_EQ(button(left, 0), "");
    EXPECT_EQ(button(right, 0), R"(up {"event": {"button": 2, "x": 3.0, "y": 4.0}})");
    EXPECT_EQ(button(right, 0), "");

    button(right, 2);
    automata.reset();
    EXPECT_EQ(button(right, 0), "");
}

TEST_F(MouseBindings, TheWheelAddsUpToWholeSteps)
{
    load("{'button': 'scroll_down', 'command': 'down'}, {'button': 'scroll_up', 'command': 'up', 'args': [1]},"
         "{'button': 'scroll_left', 'command': 'left'}");
    EXPECT_EQ(scroll(0, 2.5f), "2down");
    EXPECT_EQ(scroll(0, 0.6f), "1down");
    EXPECT_EQ(scroll(-1, -1.5f), "1up [1]");
    EXPECT_EQ(scroll(0, -0.4f), "1left");
    button(left, 1);
    EXPECT_EQ(scroll(0, -0.9f), "");
}

TEST_F(MouseBindings, WhatIsBrokenRunsNothingAndCostsNoOtherEntry)
{
    for (const std::string entry :
         { "[]", "{'button': 1}", "{'button': 'button17'}", "{'button': 'button1', 'modifiers': [1]}",
           "{'button': 'button1', 'modifiers': ['button6']}" })
    {
        const log_capture log;
        load("{'button': 'button1', 'count': -1e300, 'modifiers': 'ctrl', 'press_command': 'kept'}, " + entry);
        EXPECT_THAT(log.lines(), ElementsAre(testing::StartsWith("Unable to parse binding "))) << entry;
        map.load_from_value(parsed("{}"));
        EXPECT_EQ(name_of(button(left, 1)), "kept");
    }

    const log_capture log;
    load("{'button': 'button1', 'press_command': 'a {'}, {'button': 'button2', 'press_command': 'b', 'press_args': 1}");
    EXPECT_EQ(button(left, 1) + button(right, 1), "");
    EXPECT_THAT(log.lines(), ElementsAre("Unable to parse command: a {"));
}
