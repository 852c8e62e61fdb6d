#include "px/texture.h"
#include "tests/support/loaded_theme.h"

#include <gtest/gtest.h>

namespace
{

template <class Property>
bool is_set_by_base_rule(const theme& look, const rule& of, std::vector<Property> rule::*list, const std::string& name)
{
    return std::ranges::any_of(look.rules(), [&](const rule& base) {
        return base.selector == selector{ of.selector.class_name } && base.parents.empty() &&
               std::ranges::count(base.*list, name, &Property::name);
    });
}

// Nothing is taken back when a state ends, and a plain value under a moving one flickers.
TEST(DefaultTheme, WhatAStateSetsTheBaseRuleSetsInTheSameWay)
{
    const auto look = load_theme(package_fixture({ "Theme - Default" }));
    ASSERT_FALSE(look->rules().empty());
    for (const rule& r : look->rules())
    {
        for (const property_value& p : r.properties)
            EXPECT_TRUE(is_set_by_base_rule(*look, r, &rule::properties, p.name)) << r;
        for (const animated_property_value& p : r.animated_properties)
            EXPECT_TRUE(is_set_by_base_rule(*look, r, &rule::animated_properties, p.name)) << r;
    }
}

TEST(DefaultTheme, HasItsTexturesAtBothScales)
{
    const package_fixture packages({ "Theme - Default" });
    std::vector<std::string> paths = { packages.folder / "Theme - Default/fold.png",
                                       packages.folder / "Theme - Default/bookmark.png" };
    const auto look = load_theme(packages);
    for (const rule& r : look->rules())
        for (const property_value& p : r.properties)
            if (p.name.ends_with(".texture"))
                paths.push_back(px_texture_path(unsigned(p.value.as_integer())));
    for (std::string path : paths)
    {
        EXPECT_TRUE(packages.packages()->find_file(path)) << path;
        EXPECT_TRUE(packages.packages()->find_file(path.insert(path.rfind('.'), "@2x"))) << path;
    }
}

} // namespace
