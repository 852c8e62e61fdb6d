#include "ui/theme/theme.h"

#include "base/clock.h"
#include "px/texture.h"
#include "tests/support/loaded_theme.h"
#include "tests/support/log_capture.h"
#include "tests/support/value_literal.h"
#include "ui/theme/themed_control.h"
#include "ui/widgets/label_control.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

std::unique_ptr<theme> theme_of(const std::string& text, const std::string& conditions = "{}")
{
    start_main_loop();
    auto look = std::make_unique<theme>();
    look->load_from_value(parsed(text), make_sp<settings>(parsed(conditions).as_map()));
    return look;
}

SP<themed_control> make_control(const char* theme_class, control* parent = nullptr, uint64_t states = 0)
{
    const auto c = make_sp<themed_control>();
    c->set_theme_class_name(theme_class);
    c->set_state_flags(states, false);
    if (parent)
        parent->add_child(c);
    return c;
}

float opacity(const SP<themed_control>& c)
{
    return c->get_layer(0).get_opacity();
}

TEST(Theme, SelectsByClassStatesAncestorsAndSettings)
{
    const auto outer = make_control("a", nullptr, state_file_light);
    const auto between = make_control("x", outer.get());
    const auto inner = make_control("b", between.get());

    const struct
    {
        std::string selection;
        bool applies;
    } cases[] = {
        { "'class': 'c'", true },
        { "'class': 'C'", false },
        { "'class': 'c', 'attributes': ['selected', 'dirty']", true },
        { "'class': 'c', 'attributes': ['selected', 'hover']", false },
        { "'class': 'c', 'parents': [{'class': 'a'}, {'class': 'b'}]", true },
        { "'class': 'c', 'parents': [{'class': 'b'}, {'class': 'a'}]", false },
        { "'class': 'c', 'parents': [{'class': 'b'}, {'class': 'b'}]", false },
        { "'class': 'c', 'parents': [{'class': 'c'}]", false },
        { "'class': 'c', 'parents': [{'attributes': ['file_light']}]", true },
        { "'class': 'c', 'parents': [{'class': 'b', 'attributes': ['file_light']}]", false },
        { "'class': 'c', 'settings': ['on', '!off', '!absent', '!one']", true },
        { "'class': 'c', 'settings': ['!on', 'on']", false },
        { "'class': 'c', 'settings': ['absent']", false },
        { "'class': 'c', 'settings': ['one']", false },
    };
    for (const auto& c : cases)
    {
        const auto leaf = make_control("c", inner.get(), state_selected | state_dirty);
        theme_of("[{'id': 1, 'layer0.opacity': 1, " + c.selection + "}]", "{'on': true, 'off': false, 'one': 1}")
            ->apply(leaf.get(), false);
        EXPECT_EQ(opacity(leaf), c.applies ? 1 : 0) << c.selection;
    }
}

TEST(Theme, LaterRulesWinUnlessTheirValueHasTheWrongForm)
{
    const auto look = theme_of(R"([
        {'class': 'c', 'attributes': ['selected'], 'layer0.opacity': 0.25, 'content_margin': 3},
        {'class': 'c', 'layer0.opacity': 0.5, 'tint_index': 2},
        {'class': 'c', 'attributes': ['dirty'], 'content_margin': 'wide', 'tint_index': 3}])");
    const auto c = make_control("c", nullptr, state_selected | state_dirty);
    look->apply(c.get(), false);
    EXPECT_EQ(opacity(c), 0.5);
    EXPECT_EQ(c->get_tint_index(), 3);
    EXPECT_EQ(c->get_content_margin(), (rect{ 3, 3, 3, 3 }));
}

TEST(Theme, ApplyingItAgainDisturbsNothing)
{
    const auto look = theme_of(R"([
        {'class': 'c', 'content_margin': 1, 'layer0.opacity': {'target': 0.0, 'speed': 1}},
        {'class': 'c', 'attributes': ['selected'], 'content_margin': 2, 'layer0.opacity': {'target': 0.1, 'speed': 1}}])");
    const auto c = make_control("c", nullptr, state_selected);
    look->apply(c.get(), false);
    c->update_layout();
    look->apply(c.get(), true);
    EXPECT_FALSE(c->is_layout_dirty());
    EXPECT_FALSE(c->find_animation("layer0.opacity"));
}

TEST(Theme, EarlierRuleForTheSameControlsTakesOverValues)
{
    const auto look = theme_of(R"([
        {'class': 'c', 'parents': [{'class': 'p'}], 'b': 1, 'a': 1, 'm': {'target': 1, 'speed': 1}},
        {'class': 'c', 'a': 3},
        {'class': 'c', 'parents': [{'class': 'p'}], 'b': 2, 'z': 2, 'm': {'target': 2, 'speed': 1}}])");
    EXPECT_EQ(testing::PrintToString(look->rules().at(0)),
              "selector: class_name: c, attributes: 0, parents: [class_name: p, attributes: 0], properties: [name: a, "
              "value: 1, name: b, value: 2], animated properties: [name: m, value: 2]");
}

TEST(Theme, AnimatesOnlyWhenAsked)
{
    const auto look = theme_of(R"([
        {'class': 'c', 'layer0.opacity': 0.0},
        {'class': 'c', 'attributes': ['hover'], 'layer0.opacity': {'target': 1.0, 'speed': 0.001}}])");
    const auto c = make_control("c", nullptr, state_hover);
    look->apply(c.get(), false);
    EXPECT_EQ(opacity(c), 1);

    look->apply(c.get(), true);
    c->tick_animations(time_now_seconds() + 500);
    EXPECT_NEAR(opacity(c), 0.5, 0.1) << "from the plain value before it";

    c->remove_state(state_hover, true);
    look->apply(c.get(), true);
    EXPECT_EQ(opacity(c), 0);
    EXPECT_FALSE(c->find_animation("layer0.opacity"));
}

TEST(PropertyAnimation, MovesAtItsSpeedAlongItsCurve)
{
    using enum animation_desc::curve;
    const struct
    {
        const char* property;
        animation_desc desc;
        std::string target;
        double time;
        std::string expected;
        bool goes_on;
    } cases[] = {
        { "layer0.opacity", { 0.5, linear }, "1.0", 0.5, "0.25", true },
        { "layer0.opacity", { 0.5, smoothstep }, "1.0", 0.5, "0.15625", true },
        { "layer0.opacity", { 0.5, linear }, "1.0", -1, "0.0", true },
        { "layer0.opacity", { 0.5, linear }, "1.0", 7, "1.0", false },
        { "layer0.opacity", { 0, linear }, "1.0", 0, "1.0", false },
        { "layer0.opacity", { -3, linear }, "1.0", 0, "1.0", false },
        { "layer0.tint", { 1, linear }, "[1, 2, 3]", 0.4, "[255, 255, 255, 255]", true },
        { "layer0.tint", { 1, linear }, "[1, 2, 3]", 0.6, "[1, 2, 3, 255]", true },
    };
    start_main_loop();
    for (const auto& c : cases)
    {
        const auto moved = make_control("c");
        const property* field = moved->get_class()->find_property(c.property);
        property_animation animation(100, c.desc, moved.get(), field, parsed(c.target));
        EXPECT_EQ(animation.advance_time(100 + c.time), c.goes_on) << c.expected;
        EXPECT_EQ(field->get(moved.get()), parsed(c.expected));
    }
}

TEST(Theme, WhatIsWrongIsLoggedAndTheRestKept)
{
    const std::pair<std::string, std::string> cases[] = {
        { "7", "Values within the array must be maps" },
        { "{'layer0.opacity': 1}", "Rule is missing a class name" },
        { "{'class': 5, 'layer0.opacity': 1}", "Rule is missing a class name" },
        { "{'class': 'c', 'attributes': 'hover'}", "Attributes must be an array" },
        { "{'class': 'c', 'attributes': [1]}", "Attribute values must be strings" },
        { "{'class': 'c', 'parents': [{'attributes': ['shiny']}]}", "Unknown attribute value" },
        { "{'class': 'c', 'parents': {}}", "parents must be an array" },
        { "{'class': 'c', 'parents': ['p']}", "selector must be a map" },
        { "{'class': 'c', 'settings': 'x'}", "settings must be an array" },
        { "{'class': 'c', 'settings': [null]}", "settings must be strings" },
        { "{'class': 'c', 'layer0.opacity': {'target': 1.0}}",
          "Animated properties must have both target and speed specified" },
        { "{'class': 'c', 'layer0.opacity': 1e300}", "Property value is out of range" },
        { "{'class': 'c', 'content_margin': [1, -4000000000]}", "Property value is out of range" },
        { "{'class': 'c', 'layer0.opacity': {'target': 1e30, 'speed': 1}}", "Property value is out of range" },
    };
    for (const auto& [entry, message] : cases)
    {
        const log_capture log;
        const auto c = make_control("c");
        theme_of("[{'class': 'c', 'content_margin': 2, 'layer0.opacity': 0.5}, " + entry +
                 ", {'class': 'c', 'blur': true}]")
            ->apply(c.get(), false);
        EXPECT_THAT(log.lines(), ElementsAre("Errors parsing theme:", message, "theme loaded")) << entry;
        EXPECT_TRUE(c->get_blur() && opacity(c) == 0.5 && c->margin_size() == (point{ 4, 4 })) << entry;
    }

    const log_capture log;
    EXPECT_TRUE(theme_of("{'class': 'c'}")->rules().empty());
    EXPECT_THAT(log.text(), HasSubstr("top level value must be an array"));
}

TEST(Theme, PropertiesThatAControlLacksAreLoggedUnlessAnimated)
{
    const auto look = theme_of("[{'class': 'label_control', 'glow': 1, 'wobble': {'target': 1, 'speed': 1}, "
                               "'shadow_offset': 2, 'font.face': 12}]");
    const auto label = make_sp<label_control>("a");
    const log_capture log;
    look->apply(label.get(), true);
    EXPECT_THAT(log.lines(), ElementsAre("no such prop glow"));
    EXPECT_EQ(label->get_shadow_offset(), (point{ 2, 2 }));
}

TEST(ThemeLoading, JoinsThePackagesAndWaitsForTheTextures)
{
    package_fixture packages({ "Theme - Default" });
    packages.write("Broken/Default.corvane-theme", "[{");
    packages.write("User/Default.corvane-theme", R"([{"class": "puck_control", "layer0.opacity": 0.75,
        "layer1.texture": "User/missing.png", "layer2.texture": "", "layer3.texture": 9999}])");
    auto look = load_theme(packages);
    ASSERT_EQ(look->errors().size(), 1u);
    EXPECT_THAT(look->errors()[0].format(), HasSubstr("Broken/Default.corvane-theme"));

    auto c = make_control("puck_control");
    look->apply(c.get(), false);
    const unsigned thumb = c->get_layer(0).get_texture();
    EXPECT_EQ(opacity(c), 0.75);
    EXPECT_TRUE(px_texture_loaded(c->get_layer(1).get_texture()));
    EXPECT_EQ(c->get_layer(2).get_texture(), 0u);
    EXPECT_EQ(c->get_layer(3).get_texture(), 0u);

    look.reset();
    EXPECT_EQ(px_texture_size(thumb), (vector2i{ 16, 16 })) << "the control has a reference of its own";
    c.reset();
    EXPECT_FALSE(px_texture_loaded(thumb));
}

TEST(ThemeLoading, WithoutAFileThereAreNoRules)
{
    EXPECT_TRUE(load_theme(package_fixture())->rules().empty());
}

TEST(ThemeLoading, MayBeGivenUpAtAnyStage)
{
    const package_fixture packages({ "Theme - Default" });
    const auto never = [](void*, theme*) { ADD_FAILURE() << "called back"; };
    for (bool file_is_read : { false, true })
    {
        auto look = std::make_unique<theme>();
        look->load("Default.corvane-theme", packages.packages(), packages.file_system(), nullptr, never, nullptr);
        if (file_is_read)
            look->load_from_value(parsed("[{'class': 'c', 'layer0.texture': 'Theme - Default/vane.png'}]"), nullptr);
        look.reset();
        drain_main_queue();
    }
}

} // namespace
