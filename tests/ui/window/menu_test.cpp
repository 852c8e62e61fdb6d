#include "tests/support/log_capture.h"
#include "tests/support/menu_text.h"
#include "tests/support/package_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/window/menu_file.h"

#include <gmock/gmock.h>

namespace
{

struct Menus : testing::Test
{
    menu_item_t menu_of(const value& items)
    {
        menu_item_t root;
        load_menu_from_value(items, &root);
        return root;
    }

    menu_loader loader;
};

} // namespace

TEST_F(Menus, KeepTheItemsThatAreSoundAndMeantForThisPlatform)
{
    const menu_item_t menu = menu_of(
        parsed("[{'caption': 'A', 'mnemonic': 'a', 'command': 'x', 'args': {'a': 1}, 'checkbox': true},"
               " 7, {'caption': 'no', 'platform': '!Linux'}, {'caption': 'no', 'platform': 'Other'},"
               " {'caption': 'B', 'platform': 'Linux', 'children': [null, {'caption': 'C', 'platform': '!Other'}]},"
               " {'caption': 1, 'mnemonic': '', 'command': [], 'args': {}, 'checkbox': 'yes', 'children': {}, "
               "'platform': 2}]"));
    ASSERT_EQ(captions_of(menu), "A, B [C], ");
    const menu_item_t &full = menu.children[0], &blank = menu.children[2];
    EXPECT_EQ(full.command, R"(x {"a": 1})");
    EXPECT_EQ(full.mnemonic, "a");
    EXPECT_TRUE(full.checkbox);
    EXPECT_EQ(blank.command, "");
    EXPECT_EQ(blank.mnemonic, "");
    EXPECT_FALSE(blank.checkbox);
    EXPECT_EQ(captions_of(menu_of(parsed("{'caption': 'A'}"))), "");
}

TEST_F(Menus, AreMergedFromThePackagesThatCanBeRead)
{
    package_fixture packages;
    packages.write("Default/M.corvane-menu", R"([{"id": "e", "caption": "Edit", "children": [{"caption": "Cut"}]}])");
    const std::string broken = packages.write("Broken/M.corvane-menu", "[\n  ?");
    packages.write("User/M.corvane-menu", R"([{"id": "e", "children": [{"caption": "Mine"}]}])");

    const log_capture log;
    value merged;
    EXPECT_TRUE(load_value_for_menu("M.corvane-menu", packages.packages(), &merged));
    EXPECT_EQ(captions_of(menu_of(merged)), "Edit [Cut, Mine]");
    EXPECT_THAT(log.lines(), testing::ElementsAre("Unable to parse value: Expected value at " + broken + ":2:3"));
    EXPECT_FALSE(load_value_for_menu("None.corvane-menu", packages.packages(), &merged));
    EXPECT_FALSE(load_value_for_menu("M.corvane-menu", nullptr, &merged));
}

TEST_F(Menus, ADynamicOneStandsInThePlaceOfItsItem)
{
    const menu_item_t definition =
        menu_of(parsed("[{'caption': 'M', 'children': [{'caption': 'A'}, {'command': '$x'}, {'caption': 'Z'}]}]"));
    const auto built = [&] {
        menu_item_t bar;
        loader.build_menu(definition, &bar);
        return captions_of(bar);
    };
    EXPECT_EQ(built(), "M [A, Z]");
    loader.register_dynamic_menu("x", { .children = { { "old" } } });
    loader.register_dynamic_menu("x", { .children = { { "1" }, { "2" } } });
    EXPECT_EQ(built(), "M [A, 1, 2, Z]");
}

TEST_F(Menus, ListPackageFiles)
{
    package_fixture packages;
    for (const char* file : { "Default/d.macro", "P/p.macro", "P/Deep/q.macro", "P/a.one", "P/b.one" })
        packages.write(file, "");
    const struct
    {
        const char* pattern;
        unsigned flags;
        const char* expected;
    } cases[] = {
        { "*.macro", 0, "Default [d], P [p, Deep [q]]" },
        { "*.macro", menu_loader::flat, "d, p, q" },
        { "*.macro", menu_loader::skip_default_package, "P [p, Deep [q]]" },
        { "*.none", 0, "" },
        { "*.one", menu_loader::checkboxes, "a, b" },
    };
    menu_item_t menu;
    for (const auto& c : cases)
    {
        loader.build_dynamic_menu_from_catalogue("x", packages.packages(), c.pattern, "run", "file", { { "a", 1 } },
                                                 c.flags);
        menu = dynamic_menu(loader, "$x");
        ASSERT_EQ(captions_of(menu), c.expected);
    }
    EXPECT_EQ(menu.children[1].command, R"(run {"a": 1, "file": "Packages/P/b.one"})");
    EXPECT_TRUE(menu.children[1].checkbox);
}
