#include "zuradev/ui/text/snippet/snippet_manager.h"

#include "px/menu.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "ui/input/binding_map.h"

#include <gmock/gmock.h>

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Snippets : public testing::Test
{
protected:
    void add(const std::string& name, const std::string& trigger, const std::string& scope = "")
    {
        packages.write(name + ".tmSnippet", xml::plist(xml::dict({ { "tabTrigger", trigger }, { "scope", scope } })));
    }

    void load()
    {
        bool attached = false;
        manager->onSnippetsChanged = [&] { attached = true; };
        manager->loadSnippets();
        ASSERT_TRUE(run_until([&] { return attached; }));
        manager->onSnippetsChanged = nullptr;
    }

    // The descriptions of what has been found since the last call.
    std::vector<std::string> taken()
    {
        std::vector<std::string> names;
        for (const Snippet* snippet : std::exchange(found, {}))
            names.push_back(toUtf8(snippet->description));
        return names;
    }

    package_fixture packages;
    Running<SnippetManager> manager;
    ScopeTable scope;
    std::vector<Snippet*> found;
};

TEST_F(Snippets, AreReadFromBothFormats)
{
    const struct
    {
        const char* name;
        std::string file;
        std::string expected; // description, contents, trigger and scope; or the error
    } cases[] = {
        { "a.TMSNIPPET",
          xml::plist(xml::dict({ { "name", "N" }, { "content", "\nc\n" }, { "tabTrigger", "t" }, { "scope", "s" } })),
          "N,\nc\n,t,s" },
        { "b.tmSnippet", xml::plist(xml::dict({})), "b,,," },
        { "c.corvane-snippet",
          "<s><content><![CDATA[\r\n\n  a  <b>\r\n]]></content><tabTrigger>t</tabTrigger><scope>s</scope></s>",
          "c,\n  a  <b>,t,s" },
        { "d.corvane-snippet", "<s><description>é</description><content>x</content></s>", "é,x,," },
        { "e.corvane-snippet", "<s><content><![CDATA[\n]]></content></s>", "No content for snippet Packages/User/e" },
        { "f.corvane-snippet", "<s><content>", "Error parsing snippet xml: " },
        { "g.tmSnippet", "<plist", "Error parsing snippet: " },
        { "h.tmSnippet", xml::plist(xml::array({})), "Invalid snippet in file Packages/User/h" },
        { "i.tmSnippet", xml::plist(xml::dict({ { "name", "<true/>" } })), "Invalid snippet in file Packages/User/i" },
    };
    for (const auto& c : cases)
    {
        packages.write(std::string("User/") + c.name, c.file);
        if (const auto s = loadSnippetFromFile(L"Packages/User/" + fromUtf8(c.name)))
            EXPECT_EQ(toUtf8(s->description) + "," + toUtf8(s->contents) + "," + toUtf8(s->tabTrigger) + "," +
                          toUtf8(s->scope),
                      c.expected);
        else
            EXPECT_THAT(packages.shown_errors().back(), testing::StartsWith(c.expected));
    }
}

TEST_F(Snippets, AreFoundByTriggerAndScope)
{
    add("C/1", "for", "source.c");
    add("C/2", "fo");
    add("C/3", "foo", "source.python");
    add("C/4", "", "source.c");
    add("C/5", "#f", "source.c");
    add("C/6", "f");
    load();
    const NameStack c = scope("source.c meta.block");

    manager->extractSnippets(c, &found);
    EXPECT_THAT(taken(), ElementsAre("1", "2", "4", "5", "6"));
    manager->extractSnippets(L"fo", c, false, &found);
    EXPECT_THAT(taken(), ElementsAre("1", "2"));
    manager->extractSnippets(L"fo", c, true, &found);
    EXPECT_THAT(taken(), ElementsAre("2"));
    manager->extractSnippets(L"", c, true, &found);
    EXPECT_THAT(taken(), IsEmpty());
    manager->extractPunctuationSnippets(L"x #f", L".#", c, &found);
    EXPECT_THAT(taken(), ElementsAre("5"));
}

TEST_F(Snippets, FollowTheirFiles)
{
    add("C/old", "a");
    packages.write("C/broken.tmSnippet", "<");
    load();
    EXPECT_TRUE(manager->hasSnippet(L"Packages/C/old.tmSnippet"));

    packages.remove("C/old.tmSnippet");
    packages.write("C/new.corvane-snippet", "<s><content>body</content></s>");
    std::wstring body;
    EXPECT_FALSE(manager->findSnippet(L"Packages/C/old.tmSnippet", body));
    EXPECT_TRUE(manager->findSnippet(L"Packages/C/new.corvane-snippet", body));
    EXPECT_EQ(body, L"body");

    packages.write("C/new.corvane-snippet", "<s/>");
    EXPECT_FALSE(manager->hasSnippet(L"Packages/C/new.corvane-snippet"));
}

TEST_F(Snippets, MakeAMenuAndBindings)
{
    add("C/Loops/for", "for", "source.c");
    add("C/Loops/plain for", "for");
    add("C/twin", "x");
    add("Default/twin", "x");
    add("Default/long", std::string(16, 'l'));
    load();

    menu_item_t root;
    manager->extractMenu(&root);
    ASSERT_EQ(root.children.size(), 1);
    ASSERT_EQ(root.children[0].children.size(), 2);
    const menu_item_t& loops = root.children[0].children[0];
    EXPECT_EQ(loops.caption, "Loops");
    EXPECT_EQ(loops.children.at(1).caption, "plain for");
    EXPECT_EQ(loops.children[0].command, R"(insert_snippet {"name": "Packages/C/Loops/for.tmSnippet"})");

    log_capture log;
    binding_map map;
    manager->extractBindings(&map);
    ASSERT_EQ(map.bindings().size(), 2);
    EXPECT_EQ(map.bindings().back().command, loops.children[0].command) << "the one with a scope is tried first";
    EXPECT_EQ(map.bindings().back().keys.size(), 4);
    EXPECT_THAT(log.text(), HasSubstr("tab trigger too long: lll"));
}

} // namespace
