#include "tests/support/menu_text.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

#include <gtest/gtest.h>

TEST(SyntaxMenu, GroupsAndSortsTheGrammarsAndFollowsTheRegistry)
{
    package_fixture packages;
    const auto add = [&](const std::string& file, const std::string& name) {
        packages.write(file + ".tmLanguage", xml::plist(xml::dict({ { "name", name }, { "scopeName", "source" } })));
    };
    add("Web/b", "HTML");
    add("Web/z", "css");
    add("C++/C", "C");
    add("C++/C++", "C++");
    add("Alone/Nameless", "");

    menu_loader menus;
    Running<SyntaxManager> registry;
    registry->init(packages.loader(), &menus);

    const std::string grammars = "C, C++, Nameless, Web [css, HTML]";
    const menu_item_t menu = dynamic_menu(menus, "$file_types");
    ASSERT_EQ(captions_of(menu), "Open all with current extension as... [" + grammars + "], -, " + grammars);
    EXPECT_EQ(menu.children[2].command, R"(set_file_type {"syntax": "Packages/C++/C.tmLanguage"})");
    EXPECT_TRUE(menu.children[2].checkbox);
    EXPECT_EQ(menu.children[0].children[3].children[0].command,
              R"(assign_file_type {"syntax": "Packages/Web/z.tmLanguage"})");

    packages.remove("Web/z.tmLanguage");
    registry->reload();
    EXPECT_TRUE(captions_of(dynamic_menu(menus, "$file_types")).ends_with("-, C, C++, HTML, Nameless"));
}
